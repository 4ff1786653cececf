import { useQuery, useQueryClient } from '@tanstack/react-query';
import { useRef } from 'react';
import { z } from 'zod';
import { messageOf } from '../../bridge/shared/message-of';
import { loadProfile } from '../app/answers';

const time = z.string().regex(/^\d\d:\d\d/);

/** Nothing until one is saved: then each sender keeps to what it thinks careful. */
const limit = z.number().int().min(0).nullable().catch(null);

/** How much goes out a day, and when. The profile keeps it, for all who send. */
const outreach = z.object({
  linkedinDailyLimit: limit,
  emailDailyLimit: limit,
  workingHoursOnly: z.boolean().catch(false),
  workingHoursStart: time.catch('09:00'),
  workingHoursEnd: time.catch('17:00'),
});

export type OutreachSettings = z.infer<typeof outreach>;

const KEY = ['outreach-settings'];

export function useOutreachSettings(
  onAnswer: (answer: Awaited<ReturnType<typeof save>>, patch: Partial<OutreachSettings>) => void,
) {
  const queries = useQueryClient();
  const settings = useQuery({ queryKey: KEY, queryFn: load });

  const underWay = useRef(new Map<string, UnderWay>());

  const change = async (patch: Partial<OutreachSettings>) => {
    const before = queries.getQueryData<OutreachSettings>(KEY);
    const names = Object.keys(patch) as (keyof OutreachSettings)[];
    for (const name of names) {
      const saved = underWay.current.has(name) ? underWay.current.get(name)!.saved : before?.[name];
      underWay.current.set(name, { saved, latest: patch });
    }
    // A load that is under way would bring the old values back; so does giving it up, until the next line.
    void queries.cancelQueries({ queryKey: KEY });
    queries.setQueryData(KEY, before);
    const show = (changes: Partial<OutreachSettings> | undefined) =>
      queries.setQueryData<OutreachSettings>(KEY, (now) => now && { ...now, ...changes });
    show(patch);
    const answer = await save(patch);
    for (const name of names) {
      const one = underWay.current.get(name)!;
      if (answer.success) one.saved = patch[name];
      if (one.latest !== patch) continue;
      underWay.current.delete(name);
      show({ [name]: one.saved });
    }
    // What is saved on closing may fail when nobody looks here any more.
    onAnswer(answer, patch);
  };
  return { settings, change };
}

/** A setting that is being saved. */
interface UnderWay {
  /** What the profile holds meanwhile. */
  saved: OutreachSettings[keyof OutreachSettings] | undefined;
  latest: Partial<OutreachSettings>;
}

function save(patch: Partial<OutreachSettings>) {
  return window.api.user
    .updateOnboardingPrefs({ outreach_settings: patch })
    .catch((error) => ({ success: false, error: messageOf(error) }) as const);
}

async function load(): Promise<OutreachSettings> {
  const profile = await loadProfile();
  return outreach.parse(profile?.onboarding_data?.outreach_settings ?? {});
}
