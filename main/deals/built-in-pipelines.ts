/*
 * Describes three pipelines as plain data: what triggers each, its stages, and what every stage is
 * given. AliveSystem registers them when it is built. A run follows onSuccess from stage to stage
 * and ends at one that names no next, as in research, personalization, deliverability. In an
 * inputMapping the key is the name the stage sees; a bare value names a field of the pipeline's
 * input, and one with "$." points to the output of an earlier stage, written as its id and
 * "_output". Renaming a stage therefore means changing these paths and the onSuccess or onFailure
 * that lead to it.
 */
import type { PipelineDefinition } from '../../bridge/deals';

/**
 * Builds an inputMapping for fields that keep their name: same('sessionId', 'attendees') gives {
 * sessionId: 'sessionId', attendees: 'attendees' }. A field that is renamed on its way, such as
 * existingNotes from meetingNotes, has to be written out beside it. The names are plain strings,
 * so the compiler does not notice one that is missing from the pipeline's input; the comment above
 * each pipeline lists what that input holds.
 */
const same = (...keys: string[]) => Object.fromEntries(keys.map((key) => [key, key]));
/**
 * Switches options on by name: all('matchTone', 'addressQuestions') gives { matchTone: true,
 * addressQuestions: true }. It can't express false, so an option that is to be off, like
 * personalizeForEachAttendee, is written out in the config. Where it is spread among other
 * settings, a later key of the same name would win.
 */
const all = (...options: string[]) => Object.fromEntries(options.map((option) => [option, true]));
/**
 * The fields each pipeline starts with. They are spread first, so a pipeline can override one by
 * naming it further down, for example enabled: false. The date is made once, when this module is
 * loaded: it tells the start of the program, not when a pipeline was written, and all three hold
 * the same Date object, so changing it in place would change it for all. runCount is a plain
 * number, and each pipeline has its own.
 */
const builtIn = { enabled: true, runCount: 0, createdAt: new Date() };

/** Its input: targetCompany, targetContact, triggerEvent. */
const RESEARCH_TO_OUTREACH_PIPELINE: PipelineDefinition = {
  ...builtIn,
  id: 'research-to-outreach',
  name: 'Research to Outreach',
  description:
    'Researches a company, personalizes outreach based on findings, checks deliverability, and queues for optimal send time',
  trigger: { type: 'manual' },
  stages: [
    {
      id: 'research',
      name: 'Company Research',
      agent: 'research',
      inputMapping: { company: 'targetCompany', contact: 'targetContact', context: 'triggerEvent' },
      config: {
        sources: ['linkedin', 'website', 'news', 'funding'],
        maxResults: 10,
        ...all('includeCompetitors', 'includeTechStack'),
      },
      onSuccess: 'personalization',
      timeout: 30_000,
    },
    {
      id: 'personalization',
      name: 'Email Personalization',
      agent: 'personalization',
      inputMapping: {
        research: '$.research_output',
        company: 'targetCompany',
        contact: 'targetContact',
        trigger: 'triggerEvent',
      },
      config: {
        style: 'professional',
        length: 'concise',
        ...all('includeCustomOpener', 'includeCompanyMention'),
        callToAction: 'meeting',
        variants: 1,
      },
      onSuccess: 'deliverability',
      timeout: 20_000,
    },
    {
      id: 'deliverability',
      name: 'Deliverability Check',
      agent: 'deliverability',
      inputMapping: {
        email: '$.personalization_output',
        recipientDomain: 'targetCompany',
        recipientEmail: 'targetContact',
      },
      config: {
        ...all('checkSpamScore', 'checkDomainHealth', 'optimizeSendTime'),
        timezone: 'America/New_York',
      },
      timeout: 10_000,
    },
  ],
};

/** Its input: replyContent, originalEmail, senderEmail, senderName, sessionId. */
const REPLY_HANDLER_PIPELINE: PipelineDefinition = {
  ...builtIn,
  id: 'reply-handler',
  name: 'Reply Handler',
  description:
    'Classifies incoming replies, generates appropriate responses, and checks tone before queuing for approval',
  trigger: { type: 'event', eventType: 'email_replied' },
  stages: [
    {
      id: 'classify',
      name: 'Reply Classification',
      agent: 'reply_classifier',
      inputMapping: same('replyContent', 'originalEmail', 'senderEmail', 'senderName'),
      config: all('detectSentiment', 'detectUrgency', 'extractEntities', 'identifyKeyQuestions'),
      onSuccess: 'generate_response',
      onFailure: 'classify_fallback',
      timeout: 15_000,
    },
    {
      id: 'classify_fallback',
      name: 'Classification Fallback',
      agent: 'reply_classifier',
      inputMapping: same('replyContent', 'originalEmail'),
      config: all('simpleMode', 'defaultToUnknown'),
      onSuccess: 'generate_response',
      timeout: 10_000,
    },
    {
      id: 'generate_response',
      name: 'Response Generation',
      agent: 'response_generator',
      inputMapping: {
        classification: '$.classify_output.classification',
        ...same('replyContent', 'originalEmail', 'senderName'),
        dealContext: 'sessionId',
        sentiment: '$.classify_output.sentiment',
        keyQuestions: '$.classify_output.keyQuestions',
      },
      config: {
        style: 'conversational',
        ...all('matchTone', 'addressQuestions', 'includeCallToAction'),
        variants: 1,
      },
      onSuccess: 'tone_check',
      timeout: 20_000,
    },
    {
      id: 'tone_check',
      name: 'Tone & Compliance Check',
      agent: 'tone_checker',
      inputMapping: {
        response: '$.generate_response_output',
        originalReply: 'replyContent',
        classification: '$.classify_output.classification',
      },
      config: {
        ...all(
          'checkProfessionalism',
          'checkCompliance',
          'checkPersonalization',
          'suggestImprovements',
        ),
        complianceRules: ['no_false_claims', 'respect_unsubscribe', 'appropriate_urgency'],
      },
      timeout: 10_000,
    },
  ],
};

/** Its input: sessionId, attendees, meetingTitle, meetingNotes, meetingTime. */
const MEETING_PREP_PIPELINE: PipelineDefinition = {
  ...builtIn,
  id: 'meeting-prep',
  name: 'Meeting Preparation',
  description:
    'Prepares comprehensive briefing materials and follow-up templates before prospect meetings',
  trigger: { type: 'calendar', minutesBefore: 120 },
  stages: [
    {
      id: 'context_pull',
      name: 'Context Aggregation',
      agent: 'context_summarizer',
      inputMapping: {
        ...same('sessionId', 'attendees', 'meetingTitle'),
        existingNotes: 'meetingNotes',
      },
      config: {
        ...all('includeFullTimeline', 'includeContactHistory', 'includeRecentSignals'),
        lookbackDays: 90,
        summarizeLength: 'detailed',
      },
      onSuccess: 'briefing',
      timeout: 30_000,
    },
    {
      id: 'briefing',
      name: 'Briefing Generation',
      agent: 'meeting_prep',
      inputMapping: {
        context: '$.context_pull_output',
        ...same('meetingTitle', 'meetingTime', 'attendees'),
      },
      config: {
        sections: [
          'executive_summary',
          'attendee_profiles',
          'deal_status',
          'talking_points',
          'potential_objections',
          'recommended_asks',
          'competitor_intel',
          'recent_signals',
        ],
        format: 'structured',
        ...all('includeSourceLinks', 'highlightRisks'),
      },
      onSuccess: 'follow_up_drafts',
      timeout: 45_000,
    },
    {
      id: 'follow_up_drafts',
      name: 'Follow-up Templates',
      agent: 'follow_up_drafter',
      inputMapping: {
        briefing: '$.briefing_output',
        context: '$.context_pull_output',
        ...same('meetingTitle', 'attendees'),
      },
      config: {
        includeCalendarLinks: true,
        personalizeForEachAttendee: false,
        scenarios: [
          {
            id: 'positive',
            name: 'Positive Outcome',
            description: 'Meeting went well, next steps agreed',
          },
          {
            id: 'needs_followup',
            name: 'Needs Follow-up',
            description: 'Good meeting but questions remain',
          },
          {
            id: 'objections',
            name: 'Objections Raised',
            description: 'Specific concerns need addressing',
          },
          { id: 'no_show', name: 'No Show', description: 'Attendee did not join' },
          {
            id: 'reschedule',
            name: 'Reschedule Request',
            description: 'Need to find new time',
          },
        ],
      },
      timeout: 30_000,
    },
  ],
};

/**
 * Only what stands in this list is registered, so a new pipeline has to be added here, with an id
 * of its own. Every AliveSystem in the process is handed these same objects. A new kind of agent
 * also needs its entry in TASKS of the agent executor; without one, the prompt carries just the
 * kind in capitals and the input, so an agent "summary" with an empty input is sent
 * "[PIPELINE:SUMMARY] {}" and no task.
 */
export const BUILT_IN_PIPELINES = [
  RESEARCH_TO_OUTREACH_PIPELINE,
  REPLY_HANDLER_PIPELINE,
  MEETING_PREP_PIPELINE,
];
