/*
 * Builds the requests for campaigns and for the recipients enrolled in them. The paths nest: a
 * recipient's address is made from its campaign's, and actions such as pausing or retrying append
 * one more word to it. Bodies are passed on as given, and `call` yields the answer's payload
 * without checking its shape.
 */
import { call, query, segment, type Values } from './call';

interface RecipientFilter {
  status?: string;
  search?: string;
  limit?: number;
  offset?: number;
}

export const listCampaigns = () => call('GET', '/campaigns/');

export const getCampaign = (id: string) => call('GET', campaign(id));

export const createCampaign = (body: Values) => call('POST', '/campaigns/', body);

export const updateCampaign = (id: string, body: Values) => call('PATCH', campaign(id), body);

export const deleteCampaign = (id: string) => call('DELETE', campaign(id));

/**
 * Sends an empty object as its body, where pausing and resuming send none.
 */
export const sendCampaignNow = (id: string) => call('POST', `${campaign(id)}/execute`, {});

export const pauseCampaign = (id: string) => call('POST', `${campaign(id)}/pause`);

export const resumeCampaign = (id: string) => call('POST', `${campaign(id)}/resume`);

export const testSendCampaign = (id: string, body: Values) =>
  call('POST', `${campaign(id)}/test-send`, body);

export const getCampaignStats = (id: string) => call('GET', `${campaign(id)}/stats`);

/**
 * An offset of 0 is still sent, while filters left undefined are dropped; with no filter at all
 * the path has no "?".
 */
export const listRecipients = (
  campaignId: string,
  { status, search, limit, offset }: RecipientFilter = {},
) => call('GET', `${campaign(campaignId)}/recipients${query({ status, search, limit, offset })}`);

export const enrollFromDataset = (campaignId: string, body: Values) =>
  call('POST', `${campaign(campaignId)}/recipients/enroll-from-dataset`, body);

export const enrollIndividualRecipient = (campaignId: string, body: Values) =>
  call('POST', `${campaign(campaignId)}/recipients`, body);

export const updateRecipient = (campaignId: string, recipientId: string, body: Values) =>
  call('PATCH', recipient(campaignId, recipientId), body);

export const removeRecipient = (campaignId: string, recipientId: string) =>
  call('DELETE', recipient(campaignId, recipientId));

export const retryRecipient = (campaignId: string, recipientId: string) =>
  call('POST', `${recipient(campaignId, recipientId)}/retry`);

/**
 * Without a body the request goes out with none, not with an empty object.
 */
export const reEnrollRecipient = (campaignId: string, recipientId: string, body?: Values) =>
  call('POST', `${recipient(campaignId, recipientId)}/re-enroll`, body);

/**
 * Throws at once for an id made of dots alone, so the caller gets an exception instead of a
 * rejected promise.
 */
const campaign = (id: string) => `/campaigns/${segment(id)}`;

/**
 * For "c1" and "r1" this gives `/campaigns/c1/recipients/r1`.
 */
const recipient = (campaignId: string, id: string) =>
  `${campaign(campaignId)}/recipients/${segment(id)}`;
