/*
 * Shows a skill's earlier versions and restores one of them after a second click. The list comes
 * in as a prop, and useVersions is the hook that reads such a list over the bridge. A restore goes
 * through the skills store, and its outcome is handed to the caller as an error text. Once the
 * skill's version number changes, the hook's effect runs again and fetches the list anew.
 */
import { X } from 'lucide-react';
import { useEffect, useState } from 'react';
import type { SkillVersionInfo } from '../../../bridge/skills';
import { Button, IconButton } from '../../ui';
import { type KnownSkill, skillsStore } from '../store/skills-store';
import styles from './version-history.module.css';

interface Props {
  skill: KnownSkill;
  versions: readonly SkillVersionInfo[];
  onClose: () => void;
  onError: (error: string) => void;
}

/** The last texts of a skill, each of which can be had back. */
export function VersionHistory({ skill, versions, onClose, onError }: Props) {
  // The version whose Restore button was clicked once. Only one can wait at a time: clicking
  // Restore on version 2 while version 5 waits moves the mark to 2 and restores nothing.
  const [chosen, setChosen] = useState<number>();
  const restore = async (version: number) => {
    // Cleared before the wait, so that the row falls back to its first state at once and another
    // click only marks it again.
    setChosen(undefined);
    const result = await skillsStore.restoreVersion(skill.id, version);
    // Success reports an empty text, which replaces an earlier message. An empty error gets the
    // fallback words, since it would otherwise look like success.
    onError(result.success ? '' : result.error || 'Restore failed');
  };
  return (
    <section className={styles.history} aria-label="Version history">
      <header>
        <h2>Version history</h2>
        <IconButton label="Close version history" onClick={onClose}>
          <X />
        </IconButton>
      </header>
      <ul>
        {versions.map(({ version, name, savedAt }) => (
          <li key={version}>
            <span>
              v{version} — {name}
              <small>{savedAt ? new Date(savedAt).toLocaleString() : 'Unknown time'}</small>
            </span>
            {chosen === version && (
              <Button variant="ghost" size="sm" onClick={() => setChosen(undefined)}>
                Cancel
              </Button>
            )}
            <Button
              variant={chosen === version ? 'secondary' : 'link'}
              size="sm"
              onClick={() => (chosen === version ? void restore(version) : setChosen(version))}
            >
              Restore
            </Button>
          </li>
        ))}
      </ul>
    </section>
  );
}

/** A skill's earlier versions, read anew whenever it has changed. */
export function useVersions(skill: KnownSkill | undefined): SkillVersionInfo[] {
  const { id, version } = skill ?? {};
  const [versions, setVersions] = useState<SkillVersionInfo[]>([]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: each new version adds an old one
  useEffect(() => {
    if (!id) return;
    // Belongs to this one run of the effect. If the skill changes from A to B while A is still
    // being read, the cleanup sets A's flag to false, and A's late answer cannot overwrite B's
    // list.
    let isCurrent = true;
    window.api.skills
      .versions(id)
      .then((answer) => isCurrent && setVersions(answer.versions))
      .catch((error) => console.error('[SkillsStudio] Versions could not be read:', error));
    return () => {
      isCurrent = false;
    };
  }, [id, version]);
  return versions;
}
