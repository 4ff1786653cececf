import { ExternalLink, LogOut } from 'lucide-react';
import { useState } from 'react';
import { FEEDBACK_ADDRESS, useExternalUrls } from '../../app/external-urls';
import { useUI } from '../../app/ui-state';
import { Avatar, Badge, Banner, Button } from '../../ui';
import { Group, Row } from '../group';
import { AgentPreferencesSection } from '../preferences/agent-preferences-section';
import { VERSION } from '../version';
import styles from './account-tab.module.css';

export function AccountTab({ signOut }: { signOut: () => Promise<void> }) {
  const { email } = useUI().user;
  return (
    <>
      <Group title="Profile">
        <div className={styles.profile}>
          <Avatar name={email.charAt(0)} size={36} />
          <span className={styles.email}>{email || 'Unknown'}</span>
          <Badge tone="accent">Early Access</Badge>
        </div>
      </Group>
      <AgentPreferencesSection />
      <Help email={email} />
      <Session signOut={signOut} />
    </>
  );
}

function Help({ email }: { email: string }) {
  const { community } = useExternalUrls();
  return (
    <Group title="Help & Feedback">
      <a className={styles.link} href={feedbackMail(email)} target="_blank" rel="noreferrer">
        <Row title="Report an Issue" text={`Email us at ${FEEDBACK_ADDRESS}`}>
          <ExternalLink aria-hidden />
        </Row>
      </a>
      <a className={styles.link} href={community} target="_blank" rel="noreferrer">
        <Row title="Join Community" text="Get help and share feedback on Slack">
          <ExternalLink aria-hidden />
        </Row>
      </a>
    </Group>
  );
}

function feedbackMail(email: string): string {
  const subject = `Tindral Desktop Feedback (v${VERSION})`;
  const body = `\n\n---\nApp: v${VERSION}\nUser: ${email || 'unknown'}`;
  return `mailto:${FEEDBACK_ADDRESS}?subject=${encodeURIComponent(subject)}&body=${encodeURIComponent(body)}`;
}

function Session({ signOut }: { signOut: () => Promise<void> }) {
  const [state, setState] = useState<'idle' | 'leaving' | 'failed'>('idle');
  const leave = async () => {
    setState('leaving');
    try {
      await signOut();
    } catch (error) {
      console.error('Logout failed:', error);
      setState('failed');
    }
  };
  return (
    <Group title="Session">
      <div className={styles.session}>
        {state === 'failed' && <Banner tone="error">Signing out failed. Please try again.</Banner>}
        <Button
          variant="danger"
          busy={state === 'leaving' && 'Signing out...'}
          onClick={() => void leave()}
        >
          <LogOut size={14} aria-hidden />
          Sign out
        </Button>
      </div>
    </Group>
  );
}
