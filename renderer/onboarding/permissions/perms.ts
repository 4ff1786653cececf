import { AppWindow, type LucideIcon, Mic, MonitorSpeaker } from 'lucide-react';

export type NeededPermission = 'microphone' | 'screenRecording' | 'accessibility';

interface Perm {
  key: NeededPermission;
  icon: LucideIcon;
  label: string;
  sub: string;
  headline: string;
  desc: string;
  features: readonly string[];
}

/** What meetings need, and what for. */
export const PERMS: readonly Perm[] = [
  {
    key: 'microphone',
    icon: Mic,
    label: 'Microphone',
    sub: 'Meeting audio capture',
    headline: 'Never miss a word from your meetings',
    desc: 'Tindral captures meeting audio in real time — generating transcripts, action items, and follow-ups automatically. No note-taking needed.',
    features: [
      'Live transcription of every meeting',
      'Auto-generated action items and summaries',
      'In-person meetings and voice memos, too',
    ],
  },
  {
    key: 'screenRecording',
    icon: MonitorSpeaker,
    label: 'Screen & Audio',
    sub: 'Silent call capture',
    headline: 'Listen to calls without a bot joining',
    desc: 'Tindral captures system audio directly from Zoom, Google Meet, and Teams — listening silently with no awkward "bot has joined" notifications.',
    features: [
      'Silent call capture — no bot joins the meeting',
      'Works with Zoom, Meet, Teams, and more',
      'Both sides of the call in one transcript',
    ],
  },
  {
    key: 'accessibility',
    icon: AppWindow,
    label: 'Accessibility',
    sub: 'Auto-detect meetings',
    headline: 'Automatically detect your meetings',
    desc: 'Tindral detects which app you have open — so it can offer to record when a meeting begins. No more forgetting to hit "record."',
    features: [
      'Auto-detect Zoom, Meet, and Teams windows',
      'Record with one click as a meeting begins',
      'Notices meetings in your browser, too',
    ],
  },
];
