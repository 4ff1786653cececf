/*
 * Lists the message templates and swaps the list for an editor when one is opened. A single state
 * decides which of the two is drawn, so saving, cancelling and going back in the editor all do no
 * more than reset it. The templates come from a query and are narrowed by channel while rendering.
 * Cards only report what was clicked; the view remembers the template concerned, and a dialog of
 * its own runs the deletion.
 */
import { Mail, Plus, Trash2, X } from 'lucide-react';
import { useRef, useState } from 'react';
import { errorText } from '../../app/friendly-errors';
import {
  Button,
  ConfirmDialog,
  EmptyState,
  FilterPills,
  IconButton,
  PanelHeader,
  QueryView,
  useFocusInside,
} from '../../ui';
import panel from '../campaigns-panel.module.css';
import card from '../card.module.css';
import { ChannelTile } from '../channel-icon';
import { useDeleteTemplate, useEmailTemplates } from '../data/queries';
import type { EmailTemplate } from '../data/records';
import { counted, formatDate } from '../data/words';
import { EmailTemplateEditor } from './email-template-editor';
import { summaryOf } from './summary';
import styles from './templates-view.module.css';

/**
 * With as const the ids also form the type of the filter state. Apart from 'all', an id is
 * compared directly with a template's channel, so it must be spelled the same.
 */
const FILTERS = [
  { id: 'all', label: 'All' },
  { id: 'email', label: 'Email' },
  { id: 'linkedin', label: 'LinkedIn' },
] as const;

interface Props {
  /** It lives on while one looks at something else. */
  isShown: boolean;
  onBack: () => void;
  /**
   * Undefined leaves the close button out of the list's header; the editor's header has none in
   * either case.
   */
  onClose: (() => void) | undefined;
}

/** The messages that campaigns can send again and again. */
export function TemplatesView({ isShown, onBack, onClose }: Props) {
  const query = useEmailTemplates();
  const [filter, setFilter] = useState<(typeof FILTERS)[number]['id']>('all');
  /** The template that is written: null for a new one. */
  const [edited, setEdited] = useState<EmailTemplate | null>();
  // The template whose deletion is being confirmed; undefined means no dialog. Closing clears it
  // only if it is still the same object: when A's dialog closes after B was chosen, B stays.
  const [leaving, setLeaving] = useState<EmailTemplate>();
  const toList = () => setEdited(undefined);
  const view = useRef<HTMLElement>(null);
  // The condition turns false while the editor is open, since the list's section is not mounted
  // then, and true again on the way back.
  useFocusInside(view, isShown && edited === undefined);

  // Compared with undefined because null must open the editor too. This return has to stay below
  // the hooks, which React needs in the same order on every render. The section's key keeps React
  // from reusing the list's element for the editor.
  if (edited !== undefined) {
    return (
      <section key="editor" className={panel.view} aria-label="Template">
        <PanelHeader title={edited ? 'Edit template' : 'New template'} onBack={toList} />
        <EmailTemplateEditor template={edited ?? undefined} onSaved={toList} onCancel={toList} />
      </section>
    );
  }
  return (
    <section ref={view} className={panel.view} tabIndex={-1} aria-label="Templates">
      <PanelHeader
        title="Templates"
        subtitle={query.data && counted(query.data.length, 'template')}
        onBack={onBack}
      >
        <Button size="sm" variant="primary" onClick={() => setEdited(null)}>
          <Plus size={14} aria-hidden />
          New
        </Button>
        {onClose && (
          <IconButton label="Close campaigns" tooltipSide="left" onClick={onClose}>
            <X />
          </IconButton>
        )}
      </PanelHeader>
      <div className={panel.content}>
        <FilterPills label="Channel" options={FILTERS} value={filter} onChange={setFilter} />
        <QueryView
          query={query}
          failure="Failed to load templates"
          isEmpty={({ length }) => length === 0}
          empty={
            <EmptyState
              icon={Mail}
              title="No templates yet"
              text="Create reusable templates to use across campaigns."
            >
              <Button variant="primary" onClick={() => setEdited(null)}>
                Create template
              </Button>
            </EmptyState>
          }
        >
          {(templates) => (
            <ul className={`${card.cards} ${styles.list}`}>
              {templates
                .filter(({ channel }) => filter === 'all' || channel === filter)
                .map((template) => (
                  <TemplateCard
                    key={template.id}
                    template={template}
                    onEdit={() => setEdited(template)}
                    onDelete={() => setLeaving(template)}
                  />
                ))}
            </ul>
          )}
        </QueryView>
      </div>
      {leaving && (
        <DeleteDialog
          template={leaving}
          onClose={() => setLeaving((now) => (now === leaving ? undefined : now))}
        />
      )}
    </section>
  );
}

interface CardProps {
  template: EmailTemplate;
  onEdit: () => void;
  onDelete: () => void;
}

/**
 * Edit and delete are siblings because HTML allows no button inside another. Their aria-labels
 * include the template's name, as the buttons would otherwise sound alike from card to card.
 */
function TemplateCard({ template, onEdit, onDelete }: CardProps) {
  const { name, channel, created_at } = template;
  return (
    <li className={`${card.card} ${styles.card}`}>
      <button type="button" aria-label={`Edit template: ${name}`} onClick={onEdit}>
        <ChannelTile channel={channel} />
        <span>
          <strong>{name}</strong>
          <small>{summaryOf(template)}</small>
          <small>{formatDate(created_at)}</small>
        </span>
      </button>
      <IconButton
        label="Delete"
        aria-label={`Delete ${name}`}
        tooltipSide="left"
        className={styles.delete}
        onClick={onDelete}
      >
        <Trash2 />
      </IconButton>
    </li>
  );
}

/**
 * The mutation lives in the dialog, so its pending and error states are gone once the dialog
 * unmounts.
 */
function DeleteDialog({ template, onClose }: { template: EmailTemplate; onClose: () => void }) {
  const remove = useDeleteTemplate(onClose);
  return (
    <ConfirmDialog
      open
      danger
      title="Delete this template?"
      confirmLabel="Delete"
      busy={remove.isPending && 'Deleting…'}
      error={remove.isError ? errorText(remove.error, 'Delete failed') : null}
      onCancel={onClose}
      onConfirm={() => remove.mutate(template)}
    >
      “{template.name}” will be gone. This cannot be undone.
    </ConfirmDialog>
  );
}
