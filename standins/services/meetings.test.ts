import { expect, test } from 'vitest';
import { freshServices } from './services-fixture';

const { call } = freshServices({});

test('a meeting is made, gets its transcript, then notes of its own sentences', async () => {
  const meeting = await call('POST', '/meetings/', { title: 'Acme' });
  expect(meeting.id).toMatch(/^[0-9a-f-]{36}$/);
  await expect(call('POST', `/meetings/${meeting.id}/structure`)).rejects.toThrow();
  await call('POST', `/meetings/${meeting.id}/notes`, {
    transcript_segments: [
      { speaker: 'Speaker', timestamp: '00:04', text: 'please send me the offer' },
      { speaker: 'Speaker', timestamp: '00:06', text: 'can you hear me' },
      { speaker: 'You', timestamp: '00:09', text: 'it is a pleasure to work with you' },
    ],
  });
  await call('POST', `/meetings/${meeting.id}/structure`);
  const { meetings } = await call('GET', '/meetings/?limit=2&offset=0');
  expect(meetings).toHaveLength(2);
  expect(meetings[0]).toMatchObject({
    id: meeting.id,
    ai_notes: {
      sections: [
        { items: ['Speaker: can you hear me', 'You: it is a pleasure to work with you'] },
        { title: 'Next steps', items: ['Speaker: please send me the offer'] },
      ],
    },
  });
});

test('the calendar holds a call that is about to begin, and what one adds', async () => {
  const start = new Date(Date.now() + 3600_000).toISOString();
  const end = new Date(Date.now() + 7200_000).toISOString();
  await call('POST', '/google/calendar/events', { title: 'Lunch', start, end });
  const titles = async (query = '') =>
    (await call('GET', `/google/calendar/events${query}`)).events.map(
      (event: { title: string }) => event.title,
    );
  expect(await titles('?days_ahead=1')).toEqual(
    expect.arrayContaining(['Call with Acme', 'Lunch']),
  );
  expect(await titles('?days_ahead=7')).toContain('Field day in Rotterdam');

  const { connections } = await call('GET', '/google/calendar/connections');
  await call('DELETE', `/google/calendar/disconnect/${connections[0].id}`);
  expect(await titles()).toEqual([]);
});
