import { z } from 'zod';
import { newId } from './values';

/** What is remembered of one selling relationship, as it stands in its file. Times are ISO texts. */
export type DealSession = z.infer<typeof dealSessionSchema>;
export type DealContact = DealSession['contacts'][number];
export type DealTimelineEvent = DealSession['timeline'][number];

const texts = z.array(z.string()).default([]);
const time = z.iso.datetime();

const contact = z.looseObject({
  id: z.string(),
  email: z.string(),
  name: z.string(),
  title: z.string().optional(),
  phone: z.string().optional(),
  linkedinUrl: z.string().optional(),
  role: z.string().default('unknown'),
  lastContactedAt: time.optional(),
  notes: z.string().optional(),
});

const timelineEvent = z.looseObject({
  id: z.string(),
  timestamp: time,
  type: z.string(),
  description: z.string(),
  source: z.string(),
  contactId: z.string().optional(),
  metadata: z.record(z.string(), z.unknown()),
});

export const dealSessionSchema = z.looseObject({
  id: z.string(),
  accountDomain: z.string(),
  companyName: z.string(),
  industry: z.string().optional(),
  companySize: z.string().optional(),
  dealId: z.string().optional(),
  crmRecordId: z.string().optional(),
  contacts: z.array(contact),
  timeline: z.array(timelineEvent),
  context: z.looseObject({
    lastActivity: time,
    currentStage: z.string(),
    keyStakeholders: texts,
    objectionsRaised: texts,
    commitmentsMade: texts,
    nextSteps: texts,
    competitorsInvolved: texts,
    painPoints: texts,
    decisionCriteria: texts,
    expectedCloseDate: time.optional(),
  }),
  summary: z.string(),
  playbook: z.looseObject({
    recommendedAngles: texts,
    avoidTopics: texts,
    bestContactTimes: texts,
    successfulApproaches: texts,
  }),
  createdAt: time,
  updatedAt: time,
  lastEventAt: time,
});

export interface SessionInput {
  accountDomain: string;
  companyName: string;
  industry?: string;
  companySize?: string;
  dealId?: string;
  crmRecordId?: string;
  contacts?: Partial<DealContact>[];
}

export function makeSession({ contacts = [], ...account }: SessionInput): DealSession {
  const now = new Date().toISOString();
  return {
    id: newId('session', 9),
    ...account,
    contacts: contacts.map(makeContact),
    timeline: [],
    context: {
      lastActivity: now,
      currentStage: 'new',
      keyStakeholders: [],
      objectionsRaised: [],
      commitmentsMade: [],
      nextSteps: [],
      competitorsInvolved: [],
      painPoints: [],
      decisionCriteria: [],
    },
    summary: '',
    playbook: {
      recommendedAngles: [],
      avoidTopics: [],
      bestContactTimes: [],
      successfulApproaches: [],
    },
    createdAt: now,
    updatedAt: now,
    lastEventAt: now,
  };
}

export function makeContact(input: Partial<DealContact>): DealContact {
  return { email: '', name: '', role: 'unknown', ...input, id: newId('contact') };
}
