/*
 * Builds the requests for a user's network connections and their statistics; list filters pass
 * through `query`, and an id passes through `segment` before it enters the path.
 */
import { call, query, segment } from './call';

interface ConnectionFilter {
  search?: string;
  offset?: number;
  limit?: number;
}

export const getNetworkConnections = ({ search, offset, limit }: ConnectionFilter = {}) =>
  call('GET', `/user-network/connections${query({ search, offset, limit })}`);

export const deleteNetworkConnection = (id: string) =>
  call('DELETE', `/user-network/connections/${segment(id)}`);

export const getNetworkStats = () => call('GET', '/user-network/stats');
