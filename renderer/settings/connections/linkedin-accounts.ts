import { z } from 'zod';
import { flag, optionalList, reader, text } from '../../app/tolerant';

export interface LinkedInAccount {
  id: string;
  name: string;
  email: string;
  status: 'connected' | 'expiring' | 'expired' | 'inactive';
  isPrimary: boolean;
  canSend: boolean;
}

const account = z
  .object({
    id: z.coerce.string(),
    display_name: text,
    linkedin_email: text,
    token_status: text,
    is_active: flag,
    is_primary: flag,
  })
  .transform((row): LinkedInAccount => {
    const status =
      row.token_status === 'expired'
        ? 'expired'
        : !row.is_active
          ? 'inactive'
          : row.token_status === 'expiring_soon'
            ? 'expiring'
            : 'connected';
    const canSend = status === 'connected' || status === 'expiring';
    return {
      id: row.id,
      name: row.display_name || row.linkedin_email || 'LinkedIn account',
      email: row.linkedin_email,
      status,
      isPrimary: canSend && row.is_primary,
      canSend,
    };
  });

export const readLinkedInAccounts = reader(
  z
    .object({ connections: optionalList(account) })
    .nullish()
    .transform((answer) => answer?.connections ?? []),
);

/** Whether LinkedIn still takes an account's token. */
export const readValidity = reader(z.object({ valid: flag }).transform(({ valid }) => valid));

const readLogin = reader(
  z.object({ status: text, message: text, login_token: z.unknown().optional() }).nullish(),
);

export type LoginStep = { kind: 'linked' } | { kind: 'verify' } | { kind: 'refused'; why: string };

/** Where a sign-in goes on after LinkedIn's answer. */
export function afterLogin(answer: unknown): LoginStep {
  const { status, message } = readLogin(answer) ?? {};
  if (status === 'verification_required' || /verification/i.test(message ?? '')) {
    return { kind: 'verify' };
  }
  return afterCode(answer, 'Login failed');
}

export function afterCode(answer: unknown, fallback = 'Verification failed'): LoginStep {
  const { message, login_token } = readLogin(answer) ?? {};
  return login_token ? { kind: 'linked' } : { kind: 'refused', why: message || fallback };
}
