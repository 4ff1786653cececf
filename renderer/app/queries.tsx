import { notifyManager, QueryClient, QueryClientProvider } from '@tanstack/react-query';
import { type ReactNode, useEffect, useState } from 'react';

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
  return new QueryClient({
    defaultOptions: {
      // Requests go over the bridge: whether the page itself is online says nothing about them.
      queries: { networkMode: 'always', retry: false, refetchOnWindowFocus: false },
      mutations: { networkMode: 'always' },
    },
  });
}
