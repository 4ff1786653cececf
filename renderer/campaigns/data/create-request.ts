import type { CampaignChannel } from './records';
import type { CampaignSchedule } from './schedule';
import { tidyFields } from './variables';

/** Whether a campaign sends a saved template, or what was written for it alone. */
export type ContentMode = 'template' | 'inline';

export interface NewCampaign {
  name: string;
  description: string;
  channel: CampaignChannel;
  mode: ContentMode;
  templateId: string | undefined;
  subject: string;
  body: string;
}

/** An e-mail needs a subject; the text may follow later. */
export function canCreate({ name, channel, mode, templateId, subject }: NewCampaign): boolean {
  if (!name.trim()) return false;
  if (mode === 'template') return !!templateId;
  return channel === 'linkedin' || subject.trim() !== '';
}

export function createRequest(campaign: NewCampaign, limits: Partial<CampaignSchedule> = {}) {
  const { name, description, channel, mode, templateId, subject, body } = campaign;
  return {
    name: name.trim(),
    channel,
    ...limits,
    ...(description.trim() && { description: description.trim() }),
    ...(mode === 'template'
      ? { email_template_id: templateId }
      : {
          email_subject: channel === 'email' ? tidyFields(subject).trim() : '',
          email_body: tidyFields(body).trim(),
        }),
  };
}
