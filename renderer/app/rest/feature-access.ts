/*
 * Asks which features the user may use, and requests access to one.
 */
import { call, query } from './call';

export interface WaitlistRequest {
  /** The backend's name of the module. */
  feature: string;
  interest_reason?: string;
  willingness_to_pay?: string;
}

/**
 * The names travel as one comma-separated value, whose commas the query encodes as `%2C`.
 */
export const getFeatureAccess = (features: readonly string[]) =>
  call('GET', `/feature-access/status${query({ features: features.join() })}`);

export const requestFeatureAccess = (request: WaitlistRequest) =>
  call('POST', '/feature-access/request', request);
