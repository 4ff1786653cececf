import { useMutation } from '@tanstack/react-query';
import { addIdentifier, ingestEvents, removeIdentifier, updateEntity } from '../../app/rest';
import { useRefreshAccounts } from './queries';
import type { Account } from './records';

/** One change of an account. It is over when the screen shows what came of it. */
function useChange<Value>(what: string, change: (value: Value) => Promise<unknown>) {
  const refresh = useRefreshAccounts();
  return useMutation({
    mutationFn: change,
    onSuccess: () => refresh(),
    onError: (error) => console.error(`Failed to ${what}:`, error),
  });
}

export const useRename = ({ id }: Account) =>
  useChange('rename the account', (display_name: string) => updateEntity(id, { display_name }));

export const useArchive = ({ id }: Account) =>
  useChange('archive the account', () => updateEntity(id, { confidence_state: 'suppressed' }));

export const useAddIdentifier = ({ id }: Account) =>
  useChange('add identifier', (identifier: { identifier_type: string; identifier_value: string }) =>
    addIdentifier(id, identifier),
  );

export const useRemoveIdentifier = ({ id }: Account) =>
  useChange('remove identifier', (identifierId: string) => removeIdentifier(id, identifierId));

/** `onLogged` is called even when whoever asked for it has closed meanwhile. */
export const useLogEvent = (onLogged: () => void) =>
  useChange('log interaction', async (event: Parameters<typeof ingestEvents>[0][number]) => {
    await ingestEvents([event]);
    onLogged();
  });
