/*
 * Fetches the stats and the connections, checks the replies against zod schemas and caches them
 * with React Query. Both keys begin with 'network', by which useRefreshConnections reaches them in
 * one call; a further query needs the same beginning to be refreshed with them.
 */
import { useQuery, useQueryClient } from '@tanstack/react-query';
import { z } from 'zod';
import { getNetworkConnections, getNetworkStats } from '../../app/rest';
import { networkConnection } from '../../app/rest/network-connection';
import { list, reader } from '../../app/tolerant';

export const PAGE_SIZE = 50;

const readPage = reader(z.object({ connections: list(networkConnection), total: z.number() }));
const readStats = reader(
  z.object({
    total_connections: z.number(),
    last_imported_at: z.string().nullish().catch(null),
  }),
);

/**
 * A plain function and no hook, so the export can page through everything without touching the
 * cache.
 */
export const readConnections = async (filter: Parameters<typeof getNetworkConnections>[0]) =>
  readPage(await getNetworkConnections(filter));

export function useNetworkStats() {
  return useQuery({
    queryKey: ['network', 'stats'],
    queryFn: async () => readStats(await getNetworkStats()),
  });
}

export function useConnections(search: string, pageNumber: number) {
  return useQuery({
    queryKey: ['network', 'connections', search, pageNumber],
    // Pages count from 1, so page 3 starts at offset 100.
    queryFn: () =>
      readConnections({ search, offset: (pageNumber - 1) * PAGE_SIZE, limit: PAGE_SIZE }),
    // Keeps the former rows on show while the next page or search loads.
    placeholderData: (before) => before,
  });
}

/** To be called after any change of the network. */
export function useRefreshConnections() {
  const client = useQueryClient();
  return () => client.invalidateQueries({ queryKey: ['network'] });
}
