/*
 * Lets a user list, add, change and delete the e-mail templates in their campaign book. Templates
 * live in the same book as the campaigns, which is how a handler can tell whether one is still in
 * use. Each handler finishes its checks before it touches the book and then reports the change, so
 * a refused request leaves the book as it was.
 */
import { randomUUID } from 'node:crypto';
import { bookChanged, bookOf } from '../campaigns/book';
import type { Template } from '../campaigns/records';
import { fields, text } from '../http';
import { readChannel } from './campaigns';
import { type BackendCall, type BackendRoute, Refusal } from './route';

export const emailTemplateRoutes: BackendRoute[] = [
  {
    method: 'GET',
    pattern: '/email-templates',
    handler: (call) => ({ templates: book(call).templates }),
  },
  {
    method: 'POST',
    pattern: '/email-templates',
    handler: (call) => {
      const template = {
        id: randomUUID(),
        ...read(call),
        created_at: new Date().toISOString(),
      };
      // Put in front, so the list shows the newest first.
      book(call).templates.unshift(template);
      bookChanged(call.store);
      return template;
    },
  },
  {
    method: 'PUT',
    pattern: '/email-templates/:id',
    handler: (call) => {
      const template = find(call);
      // All four fields are replaced: a request without a subject sets it to null instead of
      // keeping the old one.
      const changes = read(call);
      // Its text would go out in the wrong form.
      if (changes.channel !== template.channel) refuseWhenUsed(call, template);
      // Changed in place, so the template keeps its id, its creation time and its position in the
      // list.
      Object.assign(template, changes);
      bookChanged(call.store);
      return template;
    },
  },
  {
    method: 'DELETE',
    pattern: '/email-templates/:id',
    handler: (call) => {
      const { templates } = book(call);
      const template = find(call);
      refuseWhenUsed(call, template);
      // indexOf looks for the very same object, so this relies on bookOf giving the same book on
      // both calls.
      templates.splice(templates.indexOf(template), 1);
      bookChanged(call.store);
    },
  },
];

const book = ({ store, userId }: BackendCall) => bookOf(store, userId);

function find(call: BackendCall): Template {
  const template = book(call).templates.find(({ id }) => id === call.params.id);
  if (!template) throw new Refusal(404, 'There is no such template');
  return template;
}

function refuseWhenUsed(call: BackendCall, { id }: Template): void {
  // A campaign in any state but completed counts as a user, even one that hasn't begun.
  const user = book(call).campaigns.find(
    ({ email_template_id, status }) => email_template_id === id && status !== 'completed',
  );
  if (user) throw new Refusal(409, `The campaign "${user.name}" still uses this template.`);
}

function read({ body }: BackendCall) {
  const { name, subject, body: message, channel } = fields(body);
  // A name of nothing but spaces is refused too, since it is trimmed first.
  if (!text(name).trim()) throw new Refusal(422, 'name is required');
  return {
    name: text(name).trim(),
    subject: text(subject) || null,
    body: text(message),
    channel: readChannel(channel),
  };
}
