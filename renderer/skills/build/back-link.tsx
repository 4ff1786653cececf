/*
 * Draws a small ghost button with an arrow and a label, moved 10 pixels to the left.
 */
import { ArrowLeft } from 'lucide-react';
import { Button } from '../../ui';

export function BackLink({ label, onClick }: { label: string; onClick: () => void }) {
  return (
    <Button variant="ghost" size="sm" style={{ marginLeft: -10 }} onClick={onClick}>
      <ArrowLeft size={14} aria-hidden />
      {label}
    </Button>
  );
}
