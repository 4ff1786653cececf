import { Plus } from 'lucide-react';
import { type Brand, BrandMark, Button, Menu, MenuItem } from '../../ui';
import styles from './add-connection-menu.module.css';

interface Integration {
  /** For those that have one, the id of their section. */
  id: string;
  name: string;
  desc: string;
  brand: Brand;
  enabled: boolean;
}

const INTEGRATIONS: Integration[] = [
  { id: 'gmail', name: 'Gmail', desc: 'Email campaigns', brand: 'gmail', enabled: true },
  {
    id: 'linkedin',
    name: 'LinkedIn',
    desc: 'Outreach & connections',
    brand: 'linkedin',
    enabled: true,
  },
  { id: 'whatsapp', name: 'WhatsApp', desc: 'Messages', brand: 'whatsapp', enabled: true },
  {
    id: 'calendar',
    name: 'Google Calendar',
    desc: 'Events & meetings',
    brand: 'google-calendar',
    enabled: true,
  },
  { id: 'slack', name: 'Slack', desc: 'Coming Soon', brand: 'slack', enabled: false },
  { id: 'hubspot', name: 'HubSpot', desc: 'Coming Soon', brand: 'hubspot', enabled: false },
];

/** Everything that can be connected. Choosing a service leads to its section. */
export function AddConnectionMenu({ onSelect }: { onSelect: (id: string) => void }) {
  return (
    <Menu
      trigger={
        <Button size="sm" variant="primary">
          <Plus size={14} aria-hidden />
          Add
        </Button>
      }
    >
      {INTEGRATIONS.map(({ id, name, desc, brand, enabled }) => (
        <MenuItem
          key={id}
          icon={<BrandMark brand={brand} size={18} />}
          disabled={!enabled}
          onSelect={() => onSelect(id)}
        >
          <span className={styles.text}>
            {name}
            <small>{desc}</small>
          </span>
        </MenuItem>
      ))}
    </Menu>
  );
}
