/*
 * Builds the demo user's starting book of templates, campaigns and messages. The people come from
 * the demo accounts, so the campaigns and the accounts tell of the same persons. Campaigns are
 * completed first, with their ids and recipients, and only then are their messages made from them.
 * That last step also fills in the campaigns' counters, so it has to run before the book is used.
 */
import { randomUUID } from 'node:crypto';
import { demoAccounts } from '../backend/demo-accounts';
import { DAY_MS, daysBefore } from '../days';
import { DEMO_USER } from '../demo';
import type { Book } from './book';
import { DEFAULT_SCHEDULE } from './clock';
import { newRecipient } from './enrolment';
import { contentOf, fill, valueFor } from './merge';
import type { Campaign, Recipient, Template } from './records';
import { notStarted } from './run';

/** What a user who has sent some campaigns has: one that runs, one that is being prepared, one done. */
export function demoCampaigns(): Book {
  // The campaigns below pick their templates by position, so a new one belongs at the end.
  const templates = [
    template(
      'Territory plan intro',
      'email',
      'A fair territory plan for {{company}}',
      '<p>Hi {{first_name}},</p><p>I saw that {{company}} is growing its sales team. We make territory planning an afternoon’s work instead of a quarter’s.</p><p>Worth ten minutes next week?</p><p>{{sender_name}}</p>',
      30,
    ),
    template(
      'Quota guide',
      'email',
      'The quota guide, as promised',
      '<p>Hi {{first_name}},</p><p>here is what we learned from <strong>forty sales teams</strong> about quotas that people believe in:</p><ul><li><p>begin with last year’s best month</p></li><li><p>leave room for new people</p></li></ul><p>{{sender_name}}</p>',
      24,
    ),
    template(
      'LinkedIn hello',
      'linkedin',
      null,
      'Hi {{first_name}}, I came across your profile while reading about {{company}}. We help teams like yours plan their territories. Shall we connect?',
      12,
    ),
  ];
  // Only persons entered by hand are taken, which leaves out companies and people from other
  // sources.
  const people = demoAccounts().accounts.filter(
    ({ entity_type, source_type }) => entity_type === 'person' && source_type === 'manual',
  );
  // Makes new recipient objects for each campaign, so that a status or an error in one doesn't
  // show in another. The callback chooses the status by position.
  const recipients = (status: (index: number) => Recipient['status']) =>
    people.map(({ display_name, attributes }, index) => {
      const { email, company, title } = attributes as Record<string, string>;
      const enrolled_at = daysBefore(6);
      return newRecipient({
        ...{ name: display_name, email, company, title, enrolled_at },
        status: status(index),
        // They may still answer for a month.
        done_at: Date.now() + 30 * DAY_MS,
      });
    });

  const running = campaign('Spring territory plans', 'active', templates[0]!, 5);
  // A fixed id replaces the random one, so it stays the same whenever the demo data is built. It
  // must be set before sentOf runs, which copies it into each message.
  running.id = 'c1d5a1f2-3f0e-4b63-9c6e-0a4f5f1e7b01';
  // Counting from zero, the fourth person is the one whose mail bounces.
  running.recipients = recipients((index) => (index === 3 ? 'bounced' : 'active'));
  const draft = campaign('RevOps round table', 'draft', templates[1]!, 2);
  draft.id = 'c1d5a1f2-3f0e-4b63-9c6e-0a4f5f1e7b02';
  const done = campaign('Quota guide follow-up', 'completed', templates[1]!, 14);
  done.id = 'c1d5a1f2-3f0e-4b63-9c6e-0a4f5f1e7b03';
  done.recipients = recipients(() => 'completed');

  const campaigns = [running, draft, done];
  // The draft has no recipients, so it adds no messages and its counter stays at zero.
  const messages = campaigns.flatMap((one) => sentOf(one, templates));
  return { campaigns, templates, messages };
}

/**
 * Returns one message per recipient and also changes what it is given: the campaign's counters,
 * and the error of a person whose mail bounced.
 */
function sentOf(campaign: Campaign, templates: Template[]) {
  const { subject, body } = contentOf(campaign, templates);
  const sender = `${DEMO_USER.firstName} ${DEMO_USER.lastName}`;
  // Bounced mails count as sent too, so the bounces are a part of this number and not an addition
  // to it.
  campaign.emails_sent = campaign.recipients.length;
  return campaign.recipients.map((person, index) => {
    const has_bounced = person.status === 'bounced';
    if (has_bounced) {
      campaign.emails_bounced++;
      person.last_error = 'Nobody has this address.';
    }
    const say = (name: string) => valueFor(person, name, sender);
    // Messages leave a minute apart, counted from the campaign's last update: the person at index
    // 2 gets theirs two minutes after the first. The bounce mark is present only where it is true.
    return {
      id: randomUUID(),
      recipient_id: person.id,
      campaign_id: campaign.id,
      campaign: campaign.name,
      kind: 'email' as const,
      from: DEMO_USER.email,
      to: person.email ?? '',
      name: person.name ?? '',
      subject: fill(subject, say),
      body: fill(body, say, true),
      sent_at: new Date(Date.parse(campaign.updated_at) + index * 60_000).toISOString(),
      ...(has_bounced && { has_bounced }),
      answers: [],
    };
  });
}

function template(
  name: string,
  channel: Template['channel'],
  subject: string | null,
  body: string,
  daysAgo: number,
): Template {
  return { id: randomUUID(), name, subject, body, channel, created_at: daysBefore(daysAgo) };
}

function campaign(
  name: string,
  status: Campaign['status'],
  { id, channel }: Template,
  daysAgo: number,
): Campaign {
  // The creation lies two days before the last update: 5 gives a campaign created 7 days ago and
  // updated 5 days ago. Spreading the default schedule copies its fields but shares the list of
  // days, so a change must replace that list, not edit it in place.
  return {
    id: randomUUID(),
    name,
    status,
    channel,
    email_template_id: id,
    ...DEFAULT_SCHEDULE,
    created_at: daysBefore(daysAgo + 2),
    updated_at: daysBefore(daysAgo),
    recipients: [],
    emails_sent: 0,
    emails_bounced: 0,
    progress: notStarted(),
  };
}
