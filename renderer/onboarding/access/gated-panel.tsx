/*
 * Shows a module's waiting-list gate until the account is both enabled and has requested access,
 * then a plain notice. The flags come from useFeatureAccess, and a request that is taken updates
 * them, which renders the panel again. Only then is the module marked as seen, so a refused
 * request leaves no mark and its error goes back to the gate.
 */
import { messageOf } from '../../../bridge/shared/message-of';
import { recall, remember } from '../../app/local-notes';
import { useUI } from '../../app/ui-state';
import { EmptyState, Loading } from '../../ui';
import type { GatedFeature } from './feature-access';
import { useFeatureAccess } from './use-feature-access';
import { WAITLIST_CONFIGS } from './waitlist-configs';
import { type Answers, WaitlistGate } from './waitlist-gate';

export const GeoPanel = () => <GatedPanel feature="geo" />;

/** Holds the place of a module that isn't there yet, for whoever follows a link to it. */
function GatedPanel({ feature }: { feature: GatedFeature }) {
  const ui = useUI();
  const { status, requestAccess } = useFeatureAccess();
  const config = WAITLIST_CONFIGS[feature];
  if (!status) return <Loading />;
  const { enabled, requested } = status[feature];
  if (enabled && requested) {
    return <EmptyState icon={config.icon} title={config.moduleName} text="Coming soon" />;
  }
  const request = async (answers: Answers) => {
    await requestAccess(feature, answers);
    markSeen(feature);
  };
  // The gate picks its first step only when it mounts, so the changed key makes it start afresh on
  // the success step once requested turns true.
  return (
    <WaitlistGate
      key={requested ? 'requested' : 'new'}
      config={config}
      skipOnboarding={requested || recall(seenKey(feature)) !== null}
      hasRequested={requested}
      onRequestAccess={request}
      onComplete={() => ui.setActiveSidebarItem('home')}
    />
  );
}

const seenKey = (feature: GatedFeature) => `tindral_onboarding_${feature}_seen`;

function markSeen(feature: GatedFeature): void {
  remember(seenKey(feature), 'true');
  window.api.user
    .setTabSeen(feature)
    .catch((error) => console.error('[UnifiedView] Failed to sync tab-seen:', messageOf(error)));
}
