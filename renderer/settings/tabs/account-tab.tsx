/*
 * Shows who is signed in, the form for the agent's preferences, ways to get help, and the button
 * to sign out. The address comes from the shared UI state and is passed on to the feedback mail.
 * The preferences draft and signOut come in from the caller, so the tab itself holds no state that
 * its unmounting would lose.
 */
import { ExternalLink, LogOut } from 'lucide-react';
import { FEEDBACK_ADDRESS, useExternalUrls } from '../../app/external-urls';
import { useUI } from '../../app/ui-state';
import { useLeave } from '../../app/use-leave';
import { Avatar, Badge, Banner, Button } from '../../ui';
import { Group, Row } from '../group';
import {
  AgentPreferencesSection,
  type PreferencesDraft,
} from '../preferences/agent-preferences-section';
import { VERSION } from '../version';
import styles from './account-tab.module.css';

interface Props {
  signOut: () => Promise<void>;
  preferences: PreferencesDraft;
}

export function AccountTab({ signOut, preferences }: Props) {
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
      <AgentPreferencesSection {...preferences} />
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

/**
 * Builds a mailto link that opens a draft with the version and the user already filled in. The
 * body starts with two line breaks, which leaves room to write above the dashes.
 */
function feedbackMail(email: string): string {
  const subject = `Tindral Desktop Feedback (v${VERSION})`;
  const body = `\n\n---\nApp: v${VERSION}\nUser: ${email || 'unknown'}`;
  // Both parts are encoded because a raw space, line break or & would break the link: '\n' becomes
  // %0A, for example.
  return `mailto:${FEEDBACK_ADDRESS}?subject=${encodeURIComponent(subject)}&body=${encodeURIComponent(body)}`;
}

function Session({ signOut }: { signOut: () => Promise<void> }) {
  // The hook wraps signOut, so the button can show that it is busy and a failed attempt is told
  // above it.
  const { leave, busy, failure } = useLeave(signOut);
  return (
    <Group title="Session">
      <div className={styles.session}>
        {failure && <Banner tone="error">{failure}</Banner>}
        <Button variant="danger" busy={busy} onClick={leave}>
          <LogOut size={14} aria-hidden />
          Sign out
        </Button>
      </div>
    </Group>
  );
}
