/*
 * Shows one placeholder row; there is nothing to set yet.
 */
import { Group, Row } from '../group';

export function BrowsersTab() {
  return (
    <Group title="Browser">
      <Row title="Browser settings coming soon" />
    </Group>
  );
}
