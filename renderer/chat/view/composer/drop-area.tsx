/*
 * Listens on the window for dragged files, shows an overlay while they can be dropped, and stages
 * them through the composer's `files`. Accepted files lead to the chat and its input. A refusal on
 * another screen becomes a notice, which is closed again once `files.error` is cleared.
 */
import { useEffect, useEffectEvent, useState } from 'react';
import { type Notice, useUI, useUIState } from '../../../app/ui-state';
import { useValue } from '../../../app/use-value';
import { useChat } from '../../core';
import styles from './drop-area.module.css';
import { focusComposer } from './focus-composer';

/** Files dropped anywhere on the window go with the next message. */
export function DropArea() {
  const ui = useUI();
  const { files } = useChat().composer;
  const { activeSidebarItem, isSettingsOpen } = useUIState();
  const problem = useValue(files.error);
  const [refusal, setRefusal] = useState<Notice>();
  const [isDragging, setIsDragging] = useState(false);

  const onDrag = useEffectEvent((event: DragEvent) => {
    // A dialog or a screen may take files for itself.
    if (event.defaultPrevented || !event.dataTransfer?.types.includes('Files')) return;
    // Without this the window would leave its page for the file.
    event.preventDefault();
    // The default is already prevented here, so a file dropped over the settings or a dialog is
    // ignored and doesn't open in the window.
    const isWelcome = !isSettingsOpen && !document.querySelector('[role="dialog"]');
    event.dataTransfer.dropEffect = isWelcome ? 'copy' : 'none';
    // A drop sets this to false too, as no `dragleave` follows a drop.
    setIsDragging(isWelcome && event.type === 'dragover');
    if (!isWelcome || event.type !== 'drop') return;
    const isTaken = files.add([...event.dataTransfer.files]);
    // With the chat already open a refusal falls through, since the composer shows the same error
    // in its banner.
    if (!isTaken && activeSidebarItem !== 'chat') {
      // One object goes both to `tell` and into state, so that `closeNotice` later gets the very
      // notice that was shown.
      const told = { text: files.error.value ?? '' };
      setRefusal(told);
      ui.tell(told);
      return;
    }
    ui.setActiveSidebarItem('chat');
    focusComposer();
  });

  // It may not be true for long.
  useEffect(() => {
    if (refusal && !problem) ui.closeNotice(refusal);
  }, [refusal, problem, ui]);

  // The listeners are added once; `onDrag` is an effect event and still sees the latest state.
  useEffect(() => {
    const drag = (event: DragEvent) => onDrag(event);
    // `dragleave` also fires between elements of the page. Only a null `relatedTarget` is taken as
    // leaving the window.
    const leave = ({ relatedTarget }: DragEvent) => relatedTarget === null && setIsDragging(false);
    window.addEventListener('dragover', drag);
    window.addEventListener('drop', drag);
    window.addEventListener('dragleave', leave);
    return () => {
      window.removeEventListener('dragover', drag);
      window.removeEventListener('drop', drag);
      window.removeEventListener('dragleave', leave);
    };
  }, []);

  return isDragging ? <div className={styles.area}>Drop files here</div> : null;
}
