/*
 * Supplies the texts that a new skill can start from, as plain data without any logic. Each entry
 * holds the draft fields and an id, and its instructions are one text of numbered lines, some with
 * details indented by three spaces below them. That layout is what isStepList and parseSteps
 * accept and what parseBlocks shows as steps with details. A line in some other form, such as a
 * heading, would stop the text from counting as a step list.
 */
import type { SkillDraftFields } from '../../../bridge/skills';

/** Where a new skill can begin. */
export interface SkillTemplate extends SkillDraftFields {
  /**
   * Must differ between the entries. A saved draft can carry the id of its template in local
   * storage, so a renamed id no longer matches the drafts written before.
   */
  id: string;
}

/**
 * Details may begin with a letter or a dash, but parseSteps keeps only their words: "   a. Visit
 * the profile" becomes "Visit the profile", and serializeSteps writes it back as "   - Visit the
 * profile". The bracketed hints of the last entry are ordinary text, so withoutEmptySteps counts
 * those steps as filled in.
 */
export const SKILL_TEMPLATES: readonly SkillTemplate[] = [
  {
    id: 'outreach',
    name: 'Outreach',
    category: 'LinkedIn',
    description: 'Auto-send messages — connection requests, DM sequences',
    instructions: `1. Open LinkedIn in the browser
2. Go to the saved search or the prospect list
3. For each prospect:
   a. Visit the profile
   b. Send a connection request without a note
   c. Wait 50 to 120 seconds before the next request
4. Log every action to the campaign file
5. Stop at the daily limit of 14 connection requests
6. Report what was done`,
  },
  {
    id: 'research',
    name: 'Research',
    category: 'Research',
    description: 'Deep dive a topic — company research, competitor analysis',
    instructions: `1. Ask me what to research
2. Search the web for recent news and funding
3. Check LinkedIn for team size, recent hires and key people
4. Look for comparisons with competitors
5. Compile a brief with these sections:
   - Overview
   - Key people
   - Funding and traction
   - Competitors
   - Opportunities and risks
6. Present the brief for review`,
  },
  {
    id: 'monitor',
    name: 'Monitor',
    category: 'Daily',
    description: 'Watch for changes — price alerts, competitor monitoring',
    instructions: `1. Check the configured sources:
   - Web sites
   - Social media
   - News
2. Compare what you find with the last known state
3. Flag significant changes
4. Send me a summary of what changed
5. Update the baseline for the next check`,
  },
  {
    id: 'email',
    name: 'Email',
    category: 'Email',
    description: 'Auto drafts — inbox triage, reply drafting',
    instructions: `1. Check the inbox for unread mail
2. Sort each mail into one of these:
   - Urgent: reply today
   - Important: reply this week
   - For information: no reply
   - Spam or promotional: archive
3. Draft replies to the urgent and important ones
4. Present the drafts for approval before anything is sent
5. Archive the promotional mail that was handled`,
  },
  {
    id: 'crm-sync',
    name: 'CRM Sync',
    category: 'Sales',
    description: 'Keep data in sync — lead enrichment, deal updates',
    instructions: `1. Pull the latest leads from the CRM
2. For each new lead without enrichment, look up:
   a. The LinkedIn profile
   b. The company details
   c. Mutual connections
3. Update the CRM
4. Flag deals without activity for seven days or more
5. Report the updates`,
  },
  {
    id: 'blank',
    name: 'Blank',
    category: 'Custom',
    description: 'Start fresh — empty template with structure hints',
    instructions: `1. [First step: what to look at or to open]
2. [Second step: what to do with it]
3. [Third step: what to check]
4. [Final step: what to show me]`,
  },
];
