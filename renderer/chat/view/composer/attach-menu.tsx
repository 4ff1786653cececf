/*
 * Offers two kinds of attachment in a menu and hands what is picked to the composer's files. Each
 * entry clicks a hidden file input, whose change event ends in `pick`. What is staged comes back
 * through `useStagedFiles`, marks the button as active and decides which entries stay open.
 */
import { FileText, ImageIcon, Plus } from 'lucide-react';
import { type RefObject, useRef } from 'react';
import { Menu, MenuItem } from '../../../ui';
import { ACCEPT, useChat, useConnection, useStagedFiles } from '../../core';
import styles from './attachments.module.css';
import { focusComposer } from './focus-composer';

/** Picks files for the next message. */
export function AttachMenu() {
  const { files } = useChat().composer;
  const isConnected = useConnection().status === 'connected';
  const { staged } = useStagedFiles();
  const images = useRef<HTMLInputElement>(null);
  const documents = useRef<HTMLInputElement>(null);
  const pick = ({ currentTarget }: { currentTarget: HTMLInputElement }) => {
    // Copied into an array before the value is cleared, since clearing it also empties the input's
    // selection.
    files.add([...(currentTarget.files ?? [])]);
    // The same file may be picked again.
    currentTarget.value = '';
  };
  const open = (picker: RefObject<HTMLInputElement | null>) => {
    picker.current?.click();
    // Whether a file is picked or not, one writes on.
    focusComposer();
  };
  // The kinds exclude each other: a staged image disables the document entry, and a staged
  // document disables the image entry. More images can join staged ones, and the image input takes
  // several at once; the document input takes one per pick.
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
            data-active={staged.length > 0 || undefined}
            disabled={!isConnected}
          >
            <Plus aria-hidden />
          </button>
        }
      >
        <MenuItem
          icon={<ImageIcon />}
          disabled={staged.some(({ kind }) => kind === 'file')}
          onSelect={() => open(images)}
        >
          Images
        </MenuItem>
        <MenuItem
          icon={<FileText />}
          disabled={staged.some(({ kind }) => kind === 'image')}
          onSelect={() => open(documents)}
        >
          Document (PDF, CSV, XLSX, DOCX)
        </MenuItem>
      </Menu>
      <input ref={images} type="file" accept={ACCEPT.image} multiple hidden onChange={pick} />
      <input ref={documents} type="file" accept={ACCEPT.file} hidden onChange={pick} />
    </>
  );
}
