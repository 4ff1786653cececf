import { useState } from 'react';
import { Kept } from '../../app/in-sight';
import { Tabs } from '../../ui';
import type { Campaign, EmailTemplate } from '../data/records';
import { campaignVariables } from '../data/variables';
import { DatasetEnrolment } from './dataset-enrolment';
import styles from './enroll-panel.module.css';
import { IndividualForm } from './individual-form';

const TABS = [
  { id: 'dataset', label: 'From Dataset' },
  { id: 'manual', label: 'Add Individual' },
] as const;

interface Props {
  campaign: Campaign;
  templates: EmailTemplate[];
  /** Called when people were added and there is nothing more to read about it. */
  onEnrolled: () => void;
}

/** Adds recipients to a campaign. */
export function EnrollPanel({ campaign, templates, onEnrolled }: Props) {
  const [tab, setTab] = useState<(typeof TABS)[number]['id']>('dataset');
  const variables = campaignVariables(campaign, templates);
  return (
    <div className={styles.panel}>
      <Tabs label="Ways to add recipients" tabs={TABS} value={tab} onChange={setTab} />
      {/* Each keeps what was chosen and typed while one looks at the other. */}
      <Kept hidden={tab !== 'dataset'}>
        <DatasetEnrolment
          campaign={campaign}
          templates={templates}
          variables={variables}
          onEnrolled={onEnrolled}
        />
      </Kept>
      <Kept hidden={tab !== 'manual'}>
        <IndividualForm campaign={campaign} variables={variables} onEnrolled={onEnrolled} />
      </Kept>
    </div>
  );
}
