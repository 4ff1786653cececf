import { z } from 'zod';

export interface LinkedInAccount {
  id: string;
  name: string;
  email: string;
  status: 'connected' | 'expiring' | 'expired' | 'inactive';
  isPrimary: boolean;
}

const account = z
  .object({
    id: z.coerce.string(),
    display_name: z.string().nullish(),
    linkedin_email: z.string().nullish(),
    token_status: z.string().nullish(),
    is_active: z.boolean().nullish(),
    is_primary: z.boolean().nullish(),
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
    const works = status === 'connected' || status === 'expiring';
    return {
      id: row.id,
      name: row.display_name || row.linkedin_email || 'LinkedIn account',
      email: row.linkedin_email ?? '',
      status,
      isPrimary: works && row.is_primary === true,
    };
  });

const list = z.object({ connections: z.array(account).nullish() }).nullish();

export const readLinkedInAccounts = (answer: unknown): LinkedInAccount[] =>
  list.parse(answer)?.connections ?? [];

const login = z
  .object({
    status: z.string().nullish(),
    message: z.string().nullish(),
    login_token: z.unknown().optional(),
  })
  .nullish();

export type LoginStep = { kind: 'linked' } | { kind: 'verify' } | { kind: 'refused'; why: string };

/** Where a sign-in goes on after LinkedIn's answer. */
export function afterLogin(answer: unknown): LoginStep {
  const { status, message } = login.parse(answer) ?? {};
  if (status === 'verification_required' || /verification/i.test(message ?? '')) {
    return { kind: 'verify' };
  }
  return afterCode(answer, 'Login failed');
}

export function afterCode(answer: unknown, fallback = 'Verification failed'): LoginStep {
  const { message, login_token } = login.parse(answer) ?? {};
  return login_token ? { kind: 'linked' } : { kind: 'refused', why: message || fallback };
}
