/*
 * Switches between the campaign list, the wizard, the templates and the details of one campaign. A
 * single `view` says which is in front; a wide window shows the list and its header beside it, a
 * narrow one only what is in front. The list is mounted throughout, the wizard until it is
 * finished or backed out of, the templates from their first opening on, and the details afresh for
 * each campaign. A campaign chosen elsewhere comes in through the UI state and ends up in the same
 * `view`.
 */
import { Rocket } from 'lucide-react';
import { useEffect, useEffectEvent, useState } from 'react';
import { Kept } from '../app/in-sight';
import { useUI, useUIState } from '../app/ui-state';
import { useIsWide } from '../app/use-is-wide';
import { EmptyState } from '../ui';
import styles from './campaigns-panel.module.css';
import { CampaignCreationWizard } from './create/campaign-creation-wizard';
import { useCampaigns, useConnections, useFreshCampaigns } from './data/queries';
import { CampaignDetailView } from './detail/campaign-detail-view';
import { CampaignListView } from './list/campaign-list-view';
import { CampaignsHeader } from './list/campaigns-header';
import { TemplatesView } from './templates/templates-view';

/**
 * Only the details carry an id, so `campaignId` can be read only once `name` has been checked.
 */
type View = { name: 'list' | 'create' | 'templates' } | { name: 'detail'; campaignId: string };

/** Outreach to many people: campaigns, and the templates that they send. */
export function CampaignsPanel() {
  const { setActiveSidebarItem } = useUI();
  const [round, setRound] = useState(0);
  useFreshCampaigns();
  // Looking at something else keeps all that is half-written here; the cross begins anew.
  const close = () => {
    setActiveSidebarItem('home');
    // The round is the key of `Views`: going from 0 to 1 makes React drop the old one with all its
    // state, the open view and a half-written campaign included.
    setRound(round + 1);
  };
  return <Views key={round} onClose={close} />;
}

function Views({ onClose }: { onClose: () => void }) {
  const [view, setView] = useState<View>({ name: 'list' });
  // This flag and the next say what is mounted, `view` says what is seen. Both are needed for
  // something to wait unseen.
  const [isCreating, setIsCreating] = useState(false);
  const [hasTemplates, setHasTemplates] = useState(false);
  const isWide = useIsWide();
  // False while the campaigns load as well as when there are none, so the prompt to choose one
  // waits for a list to choose from.
  const hasCampaigns = Boolean(useCampaigns().data?.length);
  const connections = useConnections();
  const openCampaign = (campaignId: string) => setView({ name: 'detail', campaignId });
  const toList = () => setView({ name: 'list' });
  const create = () => {
    // With a wizard already waiting behind another view this changes nothing, and what was written
    // in it comes back into sight.
    setIsCreating(true);
    setView({ name: 'create' });
  };
  useAskedFor(openCampaign);
  // Beside the list nothing leads back to it, and the head over both has the cross.
  const back = isWide ? undefined : toList;
  const close = isWide ? undefined : onClose;

  return (
    <div className={styles.panel}>
      {(isWide || view.name === 'list') && (
        <CampaignsHeader
          onNewCampaign={create}
          onOpenTemplates={() => {
            // Nothing sets this back, so the templates keep their state until the cross replaces
            // `Views`.
            setHasTemplates(true);
            setView({ name: 'templates' });
          }}
          onClose={onClose}
        />
      )}
      <div className={styles.views} data-wide={isWide || undefined}>
        {/* Behind another view it stays, with its filter, search and place. */}
        <CampaignListView
          hidden={!isWide && view.name !== 'list'}
          openId={view.name === 'detail' ? view.campaignId : undefined}
          connections={connections}
          onSelectCampaign={openCampaign}
          onNewCampaign={create}
        />
        {isWide && view.name === 'list' && hasCampaigns && (
          <div className={styles.choose}>
            <EmptyState icon={Rocket} title="Choose a campaign to see how it goes" />
          </div>
        )}
        {/* What is being written waits while one looks at a campaign beside it. */}
        {isCreating && (
          <Kept className={styles.slot} hidden={view.name !== 'create'}>
            <CampaignCreationWizard
              connections={connections}
              onComplete={(id) => {
                // Unmounting the wizard empties its fields; the next new campaign starts blank.
                setIsCreating(false);
                openCampaign(id);
              }}
              onBack={() => {
                // Backing out gives up what was written, unlike a look at another view, which only
                // hides it.
                setIsCreating(false);
                toList();
              }}
              onClose={close}
            />
          </Kept>
        )}
        {hasTemplates && (
          <Kept className={styles.slot} hidden={view.name !== 'templates'}>
            <TemplatesView isShown={view.name === 'templates'} onBack={toList} onClose={close} />
          </Kept>
        )}
        {view.name === 'detail' && (
          <CampaignDetailView
            key={view.campaignId}
            campaignId={view.campaignId}
            onBack={back}
            onDeleted={toList}
            onClose={close}
          />
        )}
      </div>
    </div>
  );
}

/** Opens the campaign that was chosen elsewhere. */
function useAskedFor(open: (campaignId: string) => void): void {
  const ui = useUI();
  const { pendingCampaignId } = useUIState();
  // `open` is a new function on each render. As an effect event it is called in its latest form
  // without being a dependency that would run the effect again.
  const openNow = useEffectEvent(open);
  useEffect(() => {
    if (pendingCampaignId === null) return;
    openNow(pendingCampaignId);
    // If the id stayed, asking for the same campaign a second time would change no dependency, and
    // the effect would not run.
    ui.forgetPendingCampaign();
  }, [ui, pendingCampaignId]);
}
