/*
 * Starts a connection on a press and reflects the shared connection status, so each such button
 * turns busy together, whichever was pressed.
 */
import type { ComponentProps } from 'react';
import { Button } from '../../ui';
import { type ConnectionStatus, useChat, useConnection } from '../core';

/** Asks for a connection, and says so until that is settled. */
export function ConnectButton(props: Pick<ComponentProps<typeof Button>, 'variant' | 'children'>) {
  const { connection } = useChat();
  const { status } = useConnection();
  return (
    <Button
      size="sm"
      {...props}
      busy={status === 'connecting' && 'Connecting...'}
      onClick={() => void connection.connect()}
    />
  );
}

/**
 * Wider than the button's busy state: "retrying" counts here, while the button is busy only during
 * "connecting".
 */
export function isTrying(status: ConnectionStatus): boolean {
  return status === 'connecting' || status === 'retrying';
}
