/*
 * Holds the texts, icons and films with which the waiting-list gate presents each gated module.
 * GatedPanel picks an entry by feature and hands it to WaitlistGate, which shows the slides in
 * array order, then a step with the film, then the form. The record is keyed by GatedFeature, so a
 * feature added there doesn't compile until it has an entry here.
 */
import { Globe, ListChecks, type LucideIcon, Mic, Video, Wrench, Zap } from 'lucide-react';
import { PRODUCT_VIDEOS } from '../../../bridge/shared/product-videos';
import type { GatedFeature } from './feature-access';

/**
 * One step of the gate, shown alone; the number of slides also shifts the step numbers of the film
 * and the form.
 */
export interface WaitlistSlide {
  icon: LucideIcon;
  /**
   * Ends up as the data-tone attribute of the icon's tile, where the gate's style sheet can pick
   * it up.
   */
  tone: 'accent' | 'success' | 'warning';
  title: string;
  subtitle: string;
}

export interface WaitlistConfig {
  /**
   * Repeats the key of the entry in WAITLIST_CONFIGS; the types don't check that the two agree.
   */
  moduleId: GatedFeature;
  /**
   * Stands in the middle of sentences too, as in "Join the GEO Waitlist", and labels the gate's
   * section.
   */
  moduleName: string;
  /**
   * The line under the module's name on the film step.
   */
  tagline: string;
  /**
   * Used on the film step and in the notice that replaces the gate; slides bring their own.
   */
  icon: LucideIcon;
  /** Of a film to embed; empty when there is none. */
  videoUrl: string;
  /** Shown on the first visit. */
  slides: readonly WaitlistSlide[];
}

/** How each module presents itself to those who can't use it yet. */
export const WAITLIST_CONFIGS: Record<GatedFeature, WaitlistConfig> = {
  skills: {
    moduleId: 'skills',
    moduleName: 'Skills',
    tagline: 'Pre-built workflows that give Tindral new abilities',
    icon: Zap,
    videoUrl: PRODUCT_VIDEOS.skills,
    slides: [
      {
        icon: Zap,
        tone: 'accent',
        title: 'Extend Tindral with Skills',
        subtitle:
          'Skills are pre-built workflows that give Tindral new abilities — from lead enrichment to email sequencing.',
      },
      {
        icon: Globe,
        tone: 'success',
        title: 'Browse & Install',
        subtitle:
          'Explore the community library of ready-made skills. One click to install, instantly ready to use.',
      },
      {
        icon: Wrench,
        tone: 'accent',
        title: 'Build Your Own',
        subtitle:
          'Create custom skills with natural language instructions. Schedule them to run on autopilot.',
      },
    ],
  },
  geo: {
    moduleId: 'geo',
    moduleName: 'GEO',
    tagline: 'Optimize your brand visibility across AI-powered search engines',
    icon: Globe,
    videoUrl: PRODUCT_VIDEOS.geo,
    slides: [],
  },
  meetings: {
    moduleId: 'meetings',
    moduleName: 'Meetings',
    tagline: 'Record, transcribe, and summarize every meeting automatically',
    icon: Video,
    videoUrl: PRODUCT_VIDEOS.meetings,
    slides: [
      {
        icon: Video,
        tone: 'accent',
        title: 'Smart Meeting Detection',
        subtitle:
          'Automatically detects Zoom, Google Meet, and Teams calls, then offers to record.',
      },
      {
        icon: Mic,
        tone: 'success',
        title: 'Record & Transcribe',
        subtitle: 'Recordings are kept on your machine, and what was said is written down there.',
      },
      {
        icon: ListChecks,
        tone: 'warning',
        title: 'AI Summaries & Action Items',
        subtitle:
          'Get a concise summary and action item checklist after every call. Never miss a follow-up.',
      },
    ],
  },
};
