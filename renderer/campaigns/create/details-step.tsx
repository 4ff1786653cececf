/*
 * Asks for the name, description and channel of a campaign, and warns when the service behind the
 * channel is not connected. Values and setters come from the caller, so nothing is lost when the
 * step is unmounted. The button and the Enter key in the name field both submit the form and so
 * pass through `next`. A missing connection warns but does not hold the user up.
 */
import type { FormEvent } from 'react';
import { useUI } from '../../app/ui-state';
import { Banner, Button, TextArea, TextField } from '../../ui';
import panel from '../campaigns-panel.module.css';
import { ChannelChoice } from '../channel-choice';
import type { useConnections } from '../data/queries';
import type { CampaignChannel } from '../data/records';
import styles from './campaign-creation-wizard.module.css';

interface Props {
  name: string;
  setName: (name: string) => void;
  description: string;
  setDescription: (description: string) => void;
  channel: CampaignChannel;
  setChannel: (channel: CampaignChannel) => void;
  connections: ReturnType<typeof useConnections>;
  onContinue: () => void;
}

/**
 * Looked up by channel, so each value of `CampaignChannel` needs its entry.
 */
const HINTS = {
  email: 'Sends via Gmail. Set up message content next.',
  linkedin: 'Smart routing: connects or messages based on existing relationship.',
};

export function DetailsStep({ channel, connections, onContinue, ...props }: Props) {
  const { openSettings } = useUI();
  const service = channel === 'linkedin' ? 'LinkedIn' : 'Gmail';
  // Only an exact `false` warns; a connection whose state is undefined does not. Just the chosen
  // channel counts: with 'email' chosen, a disconnected LinkedIn goes unmentioned.
  const isDisconnected =
    (channel === 'linkedin' ? connections.linkedin : connections.gmail) === false;
  const next = (event: FormEvent) => {
    // Otherwise the browser would submit the form itself and load the page anew.
    event.preventDefault();
    // The same test that disables the button: a name of three blanks trims to "" and goes no
    // further. The trimming is for the test alone, the stored name keeps its blanks.
    if (props.name.trim()) onContinue();
  };
  return (
    <form className={styles.step} onSubmit={next}>
      <div className={`${panel.content} ${panel.form}`}>
        <TextField
          autoFocus
          label="Campaign name *"
          placeholder="e.g. VP Sales Q1 Outreach"
          value={props.name}
          onChange={props.setName}
        />
        <TextArea
          label="Description (optional)"
          rows={2}
          placeholder="Briefly describe the goal and audience…"
          value={props.description}
          onChange={props.setDescription}
        />
        <div>
          <ChannelChoice value={channel} onChange={props.setChannel} />
          <p className={styles.hint}>{HINTS[channel]}</p>
        </div>
        {isDisconnected && (
          <Banner
            tone="warning"
            action={
              <Button size="sm" onClick={openSettings}>
                Connect
              </Button>
            }
          >
            {service} not connected — go to Settings to connect before executing.
          </Banner>
        )}
      </div>
      <footer className={panel.foot}>
        <Button type="submit" variant="primary" disabled={!props.name.trim()}>
          Continue
        </Button>
      </footer>
    </form>
  );
}
