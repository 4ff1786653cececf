/*
 * Explains how to get the connections out of LinkedIn as a ZIP file and offers the button that
 * imports it. It keeps no state and runs nothing itself: a click goes to onImport, and the caller
 * reports through isImporting whether the import is still under way. ConnectionsDialog shows it
 * for as long as the total is 0.
 */
import { BrandMark, Button, OutsideLink } from '../../ui';
import styles from './connections-dialog.module.css';

const EXPORT_PAGE = 'https://www.linkedin.com/mypreferences/d/download-my-data';

interface Props {
  isImporting: boolean;
  onImport: () => void;
}

/** How the connections come out of LinkedIn and in here. */
export function ImportHelp({ isImporting, onImport }: Props) {
  return (
    <div className={styles.help}>
      <span className={styles.tile}>
        <BrandMark brand="linkedin" size={26} />
      </span>
      <h3>Import LinkedIn connections</h3>
      <p>Export your connections from LinkedIn as a ZIP file, then import it here.</p>
      <section>
        <h4>How to export</h4>
        <ol>
          <li>
            Go to <OutsideLink href={EXPORT_PAGE}>LinkedIn Data Export</OutsideLink>
          </li>
          <li>Select "Connections" and request the archive</li>
          <li>Download the ZIP when ready and import below</li>
        </ol>
      </section>
      <Button variant="primary" busy={isImporting && 'Importing...'} onClick={onImport}>
        Select ZIP File
      </Button>
      <small>Your data is stored securely and only accessible to you.</small>
    </div>
  );
}
