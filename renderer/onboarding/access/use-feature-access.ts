import { useQuery, useQueryClient } from '@tanstack/react-query';
import type { WaitlistRequest } from '../../app/rest';
import { type GatedFeature, loadStatus, requestAccess } from './feature-access';

const KEY = ['feature-access'];

/** What the account may use, and the way onto a waiting list. */
export function useFeatureAccess() {
  const queries = useQueryClient();
  const { data: status, refetch } = useQuery({ queryKey: KEY, queryFn: loadStatus });
  return {
    /** Missing until the first answer, or until waiting for it makes no sense. */
    status,
    /** Fails with the reason when the request was not taken. */
    async requestAccess(feature: GatedFeature, answers: Omit<WaitlistRequest, 'feature'>) {
      queries.setQueryData(KEY, await requestAccess(feature, answers));
      void refetch();
    },
  };
}
