import {
  MutationCache,
  notifyManager,
  QueryClient,
  QueryClientProvider,
} from '@tanstack/react-query';
import { type ReactNode, useEffect, useState } from 'react';
import { mayBeDone } from '../../bridge/shared/failures';

// A button that has begun something is shown busy before the next click can come.
notifyManager.setScheduler(queueMicrotask);

/**
 * How every screen reads the backend: `useQuery({ queryKey: ['accounts', filter], queryFn })`, with the
 * functions of `app/rest`. Each signed-in user has a cache of their own, which ends with them.
 */
export function QueryProvider({ children }: { children: ReactNode }) {
  const [client] = useState(createQueryClient);
  useEffect(() => () => client.clear(), [client]);
  return <QueryClientProvider client={client}>{children}</QueryClientProvider>;
}

export function createQueryClient(): QueryClient {
  const client = new QueryClient({
    mutationCache: new MutationCache({
      // Whoever is told to look first has to see what is there now.
      onError: (error) => {
        if (mayBeDone(error)) void readAgain(client);
      },
    }),
    defaultOptions: {
      // Requests go over the bridge: whether the page itself is online says nothing about them.
      queries: { networkMode: 'always', retry: false, refetchOnWindowFocus: false },
      mutations: { networkMode: 'always' },
    },
  });
  return client;
}

const PAUSES_MS = [0, 2_000, 10_000, 30_000, 120_000];

/** Reads all that is on show, until that succeeds once: the connection may stay away for a while. */
async function readAgain(client: QueryClient): Promise<void> {
  for (const pause of PAUSES_MS) {
    await new Promise((resolve) => setTimeout(resolve, pause));
    try {
      return await client.invalidateQueries({}, { throwOnError: true });
    } catch {}
  }
}
