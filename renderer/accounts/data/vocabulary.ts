/*
 * These tables turn the names that records hold for types and sources into labels, icons and
 * tones, and give the choices that a user can pick from. A name that comes from a record may be in
 * no table, so activityKind asks find, which answers for a table's own keys alone, and falls back
 * to a plain kind. typeIcon needs no table, since whatever is neither a person nor a company
 * shares one icon.
 */
import {
  Building2,
  CalendarDays,
  Clock,
  Eye,
  FileText,
  Import,
  Link,
  type LucideIcon,
  Mail,
  MessageCircleMore,
  Phone,
  Plus,
  Search,
  Send,
  SquarePen,
  Tag,
  UserPlus,
  UserRound,
} from 'lucide-react';

/**
 * The value is what a record's identifier_type is compared with, and the label is what the user
 * reads. getTypeLabel shows the bare type when no choice has it.
 */
interface Choice {
  value: string;
  label: string;
}

/** The ways to reach or recognise an account. */
export const CONTACT_TYPES: Choice[] = [
  { value: 'email', label: 'Email' },
  { value: 'linkedin_url', label: 'LinkedIn' },
  { value: 'phone', label: 'Phone' },
  { value: 'whatsapp', label: 'WhatsApp' },
  { value: 'wechat', label: 'WeChat' },
  { value: 'telegram', label: 'Telegram' },
  { value: 'discord', label: 'Discord' },
  { value: 'line', label: 'LINE' },
  { value: 'slack', label: 'Slack' },
  { value: 'twitter', label: 'Twitter/X' },
  { value: 'domain', label: 'Domain' },
  { value: 'other', label: 'Other' },
];

/** Which identifier an account shows first. */
export const IDENTIFIER_PRIORITY = ['email', 'linkedin_url', 'phone', 'domain'];

/** What a user can log by hand. */
export const INTERACTION_TYPES = [
  { id: 'email_sent', label: 'Email sent' },
  { id: 'email_received', label: 'Email received' },
  { id: 'meeting_held', label: 'Meeting' },
  { id: 'phone_call', label: 'Phone call' },
  { id: 'linkedin_message_sent', label: 'LinkedIn message' },
  { id: 'note', label: 'Note' },
  { id: 'other', label: 'Other' },
];

/**
 * The ids after the first are also keys of SOURCE_LABELS, but the wording differs: "campaign"
 * reads "Campaigns" here and "Campaign" there.
 */
export const SOURCE_FILTERS = [
  { id: '', label: 'All' },
  { id: 'gmail', label: 'Email' },
  { id: 'linkedin', label: 'LinkedIn' },
  { id: 'calendar', label: 'Calendar' },
  { id: 'manual', label: 'Manual' },
  { id: 'campaign', label: 'Campaigns' },
  { id: 'research', label: 'Leads' },
];

/** Where an activity happened. */
export const SOURCE_LABELS: Record<string, string> = {
  gmail: 'Email (Gmail)',
  linkedin: 'LinkedIn',
  calendar: 'Calendar',
  manual: 'Manual',
  campaign: 'Campaign',
  research: 'Leads',
  tindral: 'Tindral',
  csv_import: 'CSV Import',
  web_discovery: 'Web Discovery',
  auto_extracted: 'Auto-Extracted',
};

/** How an account came into the record. */
export const ORIGIN_LABELS: Record<string, string> = {
  tindral: 'Sourced from Tindral',
  linkedin_import: 'LinkedIn',
  csv_import: 'Imported from CSV',
  web_discovery: 'Web Discovery',
  manual: 'Manually Created',
  auto_extracted: 'Auto-Extracted',
};

/**
 * Without a label, getDescription makes one from the activity's type.
 */
interface ActivityKind {
  label?: string;
  icon: LucideIcon;
  tone: 'success' | 'accent' | 'warning' | 'muted' | 'faint';
}

/**
 * Each id in INTERACTION_TYPES has an entry here with the same label. One added there alone would
 * still be shown, but with the faint clock and its own name as the label.
 */
const ACTIVITIES: Record<string, ActivityKind> = {
  email_sent: { label: 'Email sent', icon: Send, tone: 'success' },
  email_received: { label: 'Email received', icon: Mail, tone: 'accent' },
  email_opened: { label: 'Opened', icon: Eye, tone: 'success' },
  email_clicked: { label: 'Link clicked', icon: Link, tone: 'success' },
  linkedin_connect_sent: { label: 'Connection sent', icon: UserPlus, tone: 'accent' },
  linkedin_message_sent: { label: 'LinkedIn message', icon: MessageCircleMore, tone: 'accent' },
  linkedin_message_received: {
    label: 'LinkedIn answer',
    icon: MessageCircleMore,
    tone: 'success',
  },
  lead_discovered: { label: 'Discovered', icon: Import, tone: 'accent' },
  lead_enriched: { label: 'Enriched', icon: Search, tone: 'accent' },
  meeting_held: { label: 'Meeting', icon: CalendarDays, tone: 'warning' },
  meeting_scheduled: { label: 'Meeting scheduled', icon: CalendarDays, tone: 'warning' },
  meeting_completed: { label: 'Meeting completed', icon: CalendarDays, tone: 'warning' },
  phone_call: { label: 'Phone call', icon: Phone, tone: 'success' },
  note: { label: 'Note', icon: SquarePen, tone: 'muted' },
  transcript_processed: { label: 'Transcript processed', icon: FileText, tone: 'muted' },
  entity_created: { label: 'Account created', icon: Plus, tone: 'accent' },
  other: { label: 'Other', icon: Clock, tone: 'faint' },
};

/**
 * It must stay without a label: getDescription falls back by ??, so a label here would hide the
 * type's name. As it is, "Deal_won" reads "Deal won".
 */
const UNKNOWN_ACTIVITY: ActivityKind = { icon: Clock, tone: 'faint' };

/**
 * Never undefined, so callers can read the icon and tone without a check.
 */
export const activityKind = (type: string) => find(ACTIVITIES, type) ?? UNKNOWN_ACTIVITY;

/**
 * Types of the user's own, and an empty type, get the tag.
 */
export function typeIcon(accountType: string): LucideIcon {
  if (accountType === 'person') return UserRound;
  return accountType === 'company' ? Building2 : Tag;
}

/** Names come from elsewhere: "constructor" is in no table. */
export function find<Value>(table: Record<string, Value>, name: string): Value | undefined {
  // Plain indexing would find what objects inherit: table["constructor"] is a function, which
  // activityKind would then take for a kind with neither icon nor tone.
  return Object.hasOwn(table, name) ? table[name] : undefined;
}
