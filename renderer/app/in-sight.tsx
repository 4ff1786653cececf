import { type ComponentProps, createContext, useContext } from 'react';

const InSight = createContext(true);

/** Whether the user has this part of the page before them, not behind another one. */
export const useIsInSight = (): boolean => useContext(InSight);

interface Props extends ComponentProps<'div'> {
  as?: 'div' | 'main';
}

/** A part of the page that lives on, with all it holds, while it is hidden or covered (`inert`). */
export function Kept({ as: Tag = 'div', ...props }: Props) {
  const isAround = useIsInSight();
  return (
    <InSight value={isAround && !props.hidden && !props.inert}>
      <Tag {...props} />
    </InSight>
  );
}
