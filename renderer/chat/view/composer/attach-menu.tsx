import { FileText, ImageIcon, Plus } from 'lucide-react';
import { useRef } from 'react';
import { Menu, MenuItem } from '../../../ui';
import { ACCEPT, useChat, useConnection, useStagedFiles } from '../../core';
import styles from './attachments.module.css';
import { focusComposer } from './focus-composer';

/** Picks files for the next message. */
export function AttachMenu() {
  const { files } = useChat().composer;
  const isConnected = useConnection().status === 'connected';
  const hasFiles = useStagedFiles().staged.length > 0;
  const images = useRef<HTMLInputElement>(null);
  const documents = useRef<HTMLInputElement>(null);
  const pick = ({ currentTarget }: { currentTarget: HTMLInputElement }) => {
    files.add([...(currentTarget.files ?? [])]);
    // The same file may be picked again.
    currentTarget.value = '';
    focusComposer();
  };
  return (
    <>
      <Menu
        align="start"
        side="top"
        trigger={
          <button
            type="button"
            id="msg-attach"
            className={styles.tool}
            aria-label="Attach file"
            title="Attach file"
            data-active={hasFiles || undefined}
            disabled={!isConnected}
          >
            <Plus aria-hidden />
          </button>
        }
      >
        <MenuItem icon={<ImageIcon />} onSelect={() => images.current?.click()}>
          Images
        </MenuItem>
        <MenuItem icon={<FileText />} onSelect={() => documents.current?.click()}>
          Document (PDF, CSV, XLSX, DOCX)
        </MenuItem>
      </Menu>
      <input ref={images} type="file" accept={ACCEPT.image} multiple hidden onChange={pick} />
      <input ref={documents} type="file" accept={ACCEPT.file} hidden onChange={pick} />
    </>
  );
}
