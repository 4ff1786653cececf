/*
 * Builds the requests for LinkedIn credentials and for signing in, which takes a login and,
 * separately, a code. Credential ids travel in the body, so they need no encoding.
 */
import { call } from './call';
import { countryFromLocale } from './country';

export const getAllLinkedInConnections = () => call('GET', '/linkedin/credentials/list');

export const disconnectLinkedIn = (id: string) =>
  call('POST', '/linkedin/credentials/disconnect', { credential_id: id });

export const validateLinkedInToken = (id: string) =>
  call('POST', '/linkedin/credentials/validate', { credential_id: id });

export const loginLinkedIn = (email: string, password: string) =>
  call('POST', '/linkedin/auth/login', { email, password, country: countryFromLocale() });

/**
 * Reads the country anew, by the same rule as the login.
 */
export const verifyLinkedInCode = (email: string, code: string) =>
  call('POST', '/linkedin/auth/verify-code', { email, code, country: countryFromLocale() });
