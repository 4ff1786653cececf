// @vitest-environment happy-dom
import { act } from 'react';
import { expect, test, vi } from 'vitest';
import { fakeBridge, mountSignedIn } from '../../app/page-fixture';
import { EmailTemplateEditor } from './email-template-editor';

// With null as data the answer carries no id, so the 't' that onSaved receives has to come from
// the template being edited.
test('a change that the backend takes without an answer is saved', async () => {
  fakeBridge({ tindral: { apiProxy: async () => ({ success: true, data: null }) } });
  const onSaved = vi.fn();
  const template = { id: 't', name: 'Hello', channel: 'linkedin', body: 'Hi' } as const;
  mountSignedIn(<EmailTemplateEditor template={template} onSaved={onSaved} onCancel={() => {}} />);
  // Found by position: the save button must remain the last button in the document.
  const save = [...document.querySelectorAll('button')].at(-1)!;
  await act(async () => save.click());
  await vi.waitFor(() => expect(onSaved.mock.calls[0]?.[0]).toBe('t'));
});
