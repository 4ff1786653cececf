/*
 * Holds ready-made searches that the home page offers as pills. A click on one puts its query and
 * type into the form, where they can still be changed; it does not start a preview.
 */
import type { DatasetType } from '../../../bridge/datasets';

interface Example {
  /**
   * Label of the pill and also its React key, so two examples must not share a title.
   */
  title: string;
  query: string;
  type: DatasetType;
}

export const LEAD_GEN_EXAMPLES: readonly Example[] = [
  {
    title: 'RevOps at Series A–C SaaS',
    query: 'Heads of RevOps at Series A–C SaaS companies in the US',
    type: 'people',
  },
  {
    title: 'VPs of Sales at cybersecurity scale-ups',
    query: 'VPs of Sales at 100–500 person cybersecurity companies',
    type: 'people',
  },
  {
    title: 'Seed-funded AI startups in NYC',
    query: 'Seed-funded AI startups in NYC founded after 2023',
    type: 'companies',
  },
  {
    title: 'CTOs at fintech scale-ups in Europe',
    query: 'CTOs at fintech scale-ups in Europe',
    type: 'people',
  },
  {
    title: 'Mid-market Shopify stores',
    query: 'Shopify stores doing $5M–$50M GMV in North America',
    type: 'companies',
  },
  {
    title: 'CS leaders at product-led SaaS',
    query: 'Customer success leaders at product-led B2B SaaS companies',
    type: 'people',
  },
];
