import { type ComponentType, type ReactNode, useEffect, useState } from 'react';

/**
 * A component whose code is loaded when it is first shown, or before, once there is nothing else to do.
 * It stands there as soon as it is loaded, where React's `lazy` keeps its placeholder for a third of a
 * second.
 */
export function onDemand<Props extends object>(
  load: () => Promise<ComponentType<Props>>,
  placeholder: ReactNode = null,
): ComponentType<Props> {
  let Loaded: ComponentType<Props> | undefined;
  const prepare = () =>
    load().then((component) => {
      Loaded = component;
    });
  // A failure shows when the component is asked for.
  globalThis.requestIdleCallback?.(() => void prepare().catch(() => {}));

  // biome-ignore lint/correctness/noComponentHookFactories: made once, where its module is loaded
  return function OnDemand(props) {
    const [, redraw] = useState({});
    // It may arrive between the first drawing and the effect below.
    const [wasLoaded] = useState(() => Loaded !== undefined);
    useEffect(() => {
      if (wasLoaded) return;
      prepare().then(
        () => redraw({}),
        // For whoever catches the errors of drawing.
        (error) =>
          redraw(() => {
            throw error;
          }),
      );
    }, [wasLoaded]);
    return Loaded ? <Loaded {...props} /> : placeholder;
  };
}
