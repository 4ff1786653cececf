/*
 * Builds the requests for email templates; updates use PUT, unlike the PATCH of campaigns and
 * accounts, and ids are encoded as path segments.
 */
import { call, segment, type Values } from './call';

export const listEmailTemplates = () => call('GET', '/email-templates/');

export const createEmailTemplate = (body: Values) => call('POST', '/email-templates/', body);

export const updateEmailTemplate = (id: string, body: Values) =>
  call('PUT', `/email-templates/${segment(id)}`, body);

export const deleteEmailTemplate = (id: string) =>
  call('DELETE', `/email-templates/${segment(id)}`);
