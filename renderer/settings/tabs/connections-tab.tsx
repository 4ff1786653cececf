/*
 * Lists the sections for the services that can be connected, under a header with a menu. Choosing
 * an entry in the menu connects nothing by itself: it leads to the section of that service.
 */
import { AddConnectionMenu } from '../connections/add-connection-menu';
import { GmailSection, GoogleCalendarSection } from '../connections/google-section';
import { LinkedInSection } from '../connections/linkedin-section';
import { WhatsAppSection } from '../connections/whatsapp-section';
import styles from './connections-tab.module.css';

export function ConnectionsTab() {
  return (
    <div>
      <header className={styles.head}>
        <h2>Your Connections</h2>
        <AddConnectionMenu onSelect={showSection} />
      </header>
      <GmailSection />
      <LinkedInSection />
      <GoogleCalendarSection />
      <WhatsAppSection />
    </div>
  );
}

function showSection(id: string) {
  // Relies on each section carrying this id; for an id without an element nothing happens.
  const section = document.getElementById(`settings-connection-${id}`);
  // The focus goes along, for whoever works by keyboard.
  section?.focus({ preventScroll: true });
  // The focus was told not to scroll, since its sudden jump would spoil this smooth one.
  section?.scrollIntoView({ behavior: 'smooth', block: 'start' });
}
