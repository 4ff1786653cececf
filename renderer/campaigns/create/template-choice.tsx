/*
 * Lists the templates of one channel to pick from, and where there are none offers to create one
 * or to write the message inline. `QueryView` follows the query, while the rows come from
 * `templates`, which the caller has narrowed down already. The choice is kept by the caller and
 * returns as `selectedId`, which marks the pressed row.
 */
import { Plus } from 'lucide-react';
import { Button, QueryView } from '../../ui';
import type { useEmailTemplates } from '../data/queries';
import type { CampaignChannel, EmailTemplate } from '../data/records';
import { summaryOf } from '../templates/summary';
import styles from './campaign-creation-wizard.module.css';

interface Props {
  channel: CampaignChannel;
  /**
   * Covers the templates of all channels, so it cannot tell whether this one has any. With three
   * for email and none for LinkedIn the query has data, yet LinkedIn must show the empty text;
   * hence `isEmpty` looks at `templates`.
   */
  query: ReturnType<typeof useEmailTemplates>;
  /** Those for the channel. */
  templates: EmailTemplate[];
  /**
   * May be the first template without anybody having clicked it, as the wizard falls back to that
   * one.
   */
  selectedId: string | undefined;
  onSelect: (templateId: string) => void;
  onCreate: () => void;
  onWriteInline: () => void;
}

export function TemplateChoice({
  channel,
  query,
  templates,
  selectedId,
  onSelect,
  onCreate,
  onWriteInline,
}: Props) {
  return (
    <>
      <header className={styles.bar}>
        <h2>Select template</h2>
        <Button variant="link" size="sm" onClick={onCreate}>
          <Plus size={13} aria-hidden />
          New template
        </Button>
      </header>
      <QueryView
        query={query}
        failure="Failed to load templates"
        isEmpty={() => templates.length === 0}
        empty={
          <div className={styles.none}>
            <p>No {channel} templates yet.</p>
            <Button size="sm" variant="primary" onClick={onCreate}>
              Create template
            </Button>
            <Button size="sm" onClick={onWriteInline}>
              Write inline
            </Button>
          </div>
        }
      >
        {() => (
          <ul className={styles.templates}>
            {templates.map((template) => (
              <li key={template.id}>
                <button
                  type="button"
                  aria-pressed={template.id === selectedId}
                  onClick={() => onSelect(template.id)}
                >
                  <strong>{template.name}</strong>
                  <small>{summaryOf(template)}</small>
                </button>
              </li>
            ))}
          </ul>
        )}
      </QueryView>
    </>
  );
}
