// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest';
import { fakeBridge } from '../../app/page-fixture';
import { createAccount } from './create-account';

const email = { type: 'email', value: 'ada@b.co' };
const linkedIn = { type: 'linkedin_url', value: 'linkedin.com/in/ada' };
const phone = { type: 'phone', value: '+1' };

/** A backend that knows Ada already, or doesn't, and refuses telephone numbers. */
function backend(created: boolean) {
  // Holds the requests in the order they came. The tests keep this same array, so it goes on
  // filling with each further call.
  const sent: [string, Record<string, unknown>][] = [];
  fakeBridge({
    tindral: {
      apiProxy: async (method, path, body) => {
        const record = body as Record<string, unknown>;
        sent.push([`${method} ${path}`, record]);
        if (record.identifier_type === 'phone') return { success: false, error: 'No' };
        // Whatever is asked for, the answer is Ada. That makes her the owner of the address when
        // an account for Bob is wanted.
        const entity = { id: 'ada', display_name: 'Ada' };
        // Resolving wraps the entity and says whether it is new, while the other paths answer with
        // the bare entity.
        const data = path.endsWith('/resolve') ? { entity, created } : entity;
        return { success: true, data };
      },
    },
  });
  return sent;
}

const about = { entity_type: 'person', display_name: 'Ada', first_name: 'Ada' };

test('an e-mail address leads to the account, the other contacts follow, and none vanishes', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  const sent = backend(true);
  // The e-mail address comes last in the list and must still be the one that is resolved; the
  // other two keep their order.
  expect(await createAccount(about, [phone, linkedIn, email])).toEqual({
    id: 'ada',
    notice: 'Could not be added: +1',
  });
  // The event batch has no identifier_value at its top level, hence the undefined in its place.
  expect(sent.map(([request, body]) => [request, body.identifier_value])).toEqual([
    ['POST /accounts/resolve', 'ada@b.co'],
    ['POST /accounts/entities/ada/identifiers', '+1'],
    ['POST /accounts/entities/ada/identifiers', linkedIn.value],
    ['POST /accounts/events/batch', undefined],
  ]);
  expect(sent.at(-1)?.[1]).toMatchObject({
    events: [{ event_type: 'entity_created', payload: { email: 'ada@b.co' }, entity_id: 'ada' }],
  });
});

test('an account that was there is not created again, one without an address always is', async () => {
  const sent = backend(false);
  const { notice } = await createAccount({ ...about, display_name: 'Bob' }, [email, linkedIn]);
  expect(notice).toBe(
    'This address belongs to Ada. No account was made for Bob; linkedin.com/in/ada was added here.',
  );
  // Without an e-mail address the LinkedIn profile is resolved instead. As no other contact is
  // left, this adds just one request to the three expected below.
  expect((await createAccount(about, [linkedIn])).notice).toContain('Ada has an account already');
  expect(sent.map(([request]) => request)).toEqual([
    'POST /accounts/resolve',
    'POST /accounts/entities/ada/identifiers',
    'POST /accounts/resolve',
  ]);
  // Without contacts there is nothing to resolve, so the account is created outright and counts as
  // new, whatever the backend says about Ada. The event therefore follows.
  await createAccount(about, []);
  expect(sent.slice(3).map(([request]) => request)).toEqual([
    'POST /accounts/entities',
    'POST /accounts/events/batch',
  ]);
});
