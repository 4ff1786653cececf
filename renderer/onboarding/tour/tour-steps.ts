/*
 * Holds the tour's content as data: the sections, the steps in the order they are shown, and the
 * types the cards share. buildTourSteps fits some texts to a persona, and DEMO_TOUR_STEPS is the
 * one list built from it for the running tour. The tour, its cards and the layout functions all
 * use an index into that list, so a step's position decides its progress bar, its settling time
 * and which step is the last.
 */
import {
  Building2,
  CalendarCheck,
  CalendarDays,
  Clock,
  Compass,
  Folder,
  Hammer,
  House,
  ListFilter,
  type LucideIcon,
  MessageCircle,
  Mic,
  NotebookText,
  Plus,
  Rocket,
  Search,
  Sparkles,
  Star,
  Zap,
} from 'lucide-react';

/**
 * The order here is the order of the bars. sectionProgress takes a section to reach from its first
 * to its last step, so the steps of a section must stand together and the sections must follow
 * each other as listed. A section without steps would count as complete from the start, since both
 * lookups give -1. The names are also the type of a step's section, so a misspelt one doesn't
 * compile.
 */
export const TOUR_SECTIONS = [
  'Welcome',
  'Dashboard',
  'Meetings',
  'Skills',
  'Accounts',
  'Finish',
] as const;

/**
 * Only the id, section, texts and icon are required. What is left out has a meaning too: no target
 * puts the card in the middle, no navigateTo shows the chat, and no actions lets the step pass by
 * itself.
 */
export interface TourStep {
  /**
   * Must be unique, as it is the card's React key. The id 'welcome' also picks WelcomeHero over
   * StepCard, so renaming it changes the card.
   */
  id: string;
  section: (typeof TOUR_SECTIONS)[number];
  /** The `data-demo-tour` of what the step points at. */
  target?: string;
  /**
   * Also read out as part of the dialog's label, after the step's number.
   */
  title: string;
  description: string;
  icon: LucideIcon;
  /**
   * Reaches the stylesheet as data-size; the placement works from the measured card and doesn't
   * look at it.
   */
  size?: 'large';
  /**
   * Each text serves as its own React key, so no two in a step may be equal. When they are
   * clickable, the text is sent word for word, so it has to read as something the user would ask.
   */
  bullets?: readonly string[];
  /** The bullets are prompts to send. */
  bulletsClickable?: boolean;
  tip?: string;
  /** What the main view shows meanwhile; the chat unless told otherwise. */
  navigateTo?: 'meetings' | 'skills' | 'routines' | 'accounts';
  /**
   * Set after the sidebar item. A step whose tab differs from that of the step before gets the
   * longer settling time of 500 ms, even when navigateTo is the same.
   */
  navigateToSkillsTab?: 'browse';
  /**
   * Their presence turns off the timer and removes the Next button from StepCard, so the list
   * should hold a way out. The first one is drawn as the primary button. Labels are React keys and
   * must differ; a prompt equal to DISMISS ends the tour without sending.
   */
  actions?: readonly { label: string; prompt: string }[];
}

/** In pixels of the window. */
export interface Box {
  /**
   * Measured from the window's top left corner, padding included, so it can be negative: an
   * element at left 0 that is 40 wide gives x -8 and width 56.
   */
  x: number;
  y: number;
  width: number;
  height: number;
}

/** What a step's card can do. */
export interface StepProps {
  step: TourStep;
  /**
   * Counts from 0; the dialog's label adds 1, so index 4 reads as step 5.
   */
  index: number;
  /** Whether the user came here from the step before. */
  isForward: boolean;
  /**
   * Undefined when the step has no target or the target isn't displayed; StepCard then stands in
   * the middle.
   */
  rect: Box | undefined;
  /**
   * On the last step this ends the tour as Skip does.
   */
  onNext: () => void;
  /**
   * On the first step the index stays at 0.
   */
  onBack: () => void;
  onSkip: () => void;
  /** Sends a prompt in the open conversation. */
  onSend: (prompt: string) => void;
  /** Ends the tour with a prompt, or without. */
  onAction: (prompt: string) => void;
}

/** Ends the tour and sends nothing. */
export const DISMISS = 'dismiss';

/** What is known of a user's customers, for texts that speak of them. */
export interface Persona {
  /**
   * Skill ids, matched by part of their text and not as a whole.
   */
  selectedSkills: readonly string[];
  /**
   * Only the first one is used in the texts; null and an empty list both mean that none is known.
   */
  targetVerticals: readonly string[] | null;
  /**
   * Only whether it is filled counts. Its text isn't shown, and the same goes for freeText.
   */
  customerType: string | null;
  freeText?: string;
}

/**
 * Returns the same steps in the same order for every persona; only wording changes, so an index
 * means the same step whoever the user is. Each call makes new step objects, and DemoTour's effect
 * compares steps by identity, so a list built anew on each render would switch the view each time.
 */
export function buildTourSteps(persona: Persona): readonly TourStep[] {
  const vertical = persona.targetVerticals?.[0];
  // One filled field is enough, and an empty one doesn't count.
  const hasProfile = Boolean(vertical || persona.customerType || persona.freeText);
  // With 'Logistics' as the vertical this gives 'Logistics companies'; without a vertical it gives
  // the caller's own words.
  const companies = (otherwise: string) => (vertical ? `${vertical} companies` : otherwise);
  // A part of an id is enough: 'leads' is found in any id that contains it, so a short name can
  // match more than one skill.
  const hasPicked = (name: string) => persona.selectedSkills.some((id) => id.includes(name));
  // Having a profile doesn't mean having a vertical. With only a customerType the personal text is
  // chosen and companies falls back, so the welcome reads 'Finds and researches your target
  // accounts automatically'. Both wordings must therefore make sense with the fallback.
  const personal = (text: string, general: string) => (hasProfile ? text : general);

  // The order is more than taste. Neighbours that share a navigateTo settle in 250 ms instead of
  // 500, and settleMs compares each step with the one before it. Steps of the Dashboard section
  // name no view, so they play over the chat. The scheduled step belongs to Skills for its bar but
  // opens the routines, which costs it the longer wait. Each target has to match a data-demo-tour
  // attribute on a displayed element, or the step is shown without a spotlight.
  return [
    {
      id: 'welcome',
      section: 'Welcome',
      title: 'Welcome to Tindral',
      description:
        'Your AI-powered sales copilot. It learns your pipeline, handles the busywork, and keeps you prepared — so every conversation you have is the right one.',
      icon: Sparkles,
      size: 'large',
      bullets: [
        personal(
          `Finds and researches ${companies('your target accounts')} automatically`,
          'Ask it anything — find leads, draft emails, prep for calls',
        ),
        'Connects to your calendar, email, and LinkedIn',
        'Keeps your recordings on your machine',
      ],
    },
    {
      id: 'chat-input',
      section: 'Welcome',
      target: 'chat-input',
      title: 'Talk to it like a teammate',
      description:
        'Just type what you need — no special syntax, no menus to dig through. Tindral understands natural language.',
      icon: MessageCircle,
      bullets: [
        'Who should I follow up with today?',
        'Draft a cold email to the VP of Eng at Stripe',
        "What's Acme Corp's latest funding round?",
      ],
      bulletsClickable: true,
    },
    {
      id: 'dashboard',
      section: 'Dashboard',
      target: 'dashboard-home',
      title: 'Your daily command center',
      description: personal(
        `Your home screen — a snapshot of your pipeline targeting ${companies('your ideal customers')}. It updates throughout the day as Tindral works.`,
        'Your home screen — a snapshot of what matters right now. It updates throughout the day as your pipeline evolves.',
      ),
      icon: House,
      bullets: [
        'Quick actions for your most common tasks',
        'Your routines, and when they run next',
        'Activity feed showing what Tindral handled while you were away',
      ],
    },
    {
      id: 'quick-actions',
      section: 'Dashboard',
      target: 'dashboard-quick-actions',
      title: 'Jump into action',
      description:
        'One-tap shortcuts for the things you do most — no typing required. They adapt to the time of day.',
      icon: Zap,
      bullets: [
        'Find new leads matching your ideal customer profile',
        'Prepare your meetings, or recap your day',
      ],
    },
    {
      id: 'meetings-overview',
      section: 'Meetings',
      target: 'meetings-panel',
      navigateTo: 'meetings',
      title: 'Meeting intelligence, automatic',
      description: `Tindral detects your calls${personal(` with ${companies('prospects')}`, '')} and offers to record them. Then it transcribes them and writes notes.`,
      icon: CalendarDays,
      bullets: [
        'Auto-detect Zoom, Google Meet, and Teams calls',
        'Real-time transcription with speaker identification',
        'AI-generated summary and action items',
      ],
      tip: 'Recording needs access to your microphone, which your system may ask you about',
    },
    {
      id: 'meetings-tabs',
      section: 'Meetings',
      target: 'meetings-tabs',
      navigateTo: 'meetings',
      title: 'Schedule and notes',
      description:
        'Two views — your upcoming schedule synced from Google Calendar, and meeting notes with AI-generated summaries.',
      icon: NotebookText,
      bullets: [
        "Schedule tab shows today's and upcoming meetings",
        'Notes tab stores transcriptions and AI summaries',
        'Switch between views with one click',
      ],
    },
    {
      id: 'meetings-calendar',
      section: 'Meetings',
      target: 'meetings-calendar',
      navigateTo: 'meetings',
      title: 'Your calendar, synced',
      description:
        'See all your meetings in one place. Click any meeting to see who is coming, and to join and record it.',
      icon: CalendarCheck,
      bullets: [
        'Meetings sync from Google Calendar automatically',
        'Add events without leaving Tindral',
        'Ask Tindral to prepare you for the next one',
      ],
    },
    {
      id: 'meetings-record',
      section: 'Meetings',
      target: 'meetings-record',
      navigateTo: 'meetings',
      title: 'Record any conversation',
      description:
        "Hit record to capture any meeting — even ad-hoc calls. Tindral transcribes and generates a summary when you're done.",
      icon: Mic,
      tip: 'Recordings are stored locally on your machine for privacy',
    },
    {
      id: 'skills-overview',
      section: 'Skills',
      target: 'skills-panel',
      navigateTo: 'skills',
      navigateToSkillsTab: 'browse',
      title: 'Automate the repetitive stuff',
      description: personal(
        `Skills are pre-built workflows that run on your behalf — prospecting ${companies('target accounts')}, enriching contacts, and nurturing deals on autopilot.`,
        'Skills are pre-built workflows that run on your behalf — on demand or on a schedule. Your personal sales ops team.',
      ),
      icon: Zap,
      bullets: [
        hasPicked('linkedin-outreach')
          ? 'LinkedIn Outreach — you picked this one! Personalized connection requests at scale'
          : personal(
              'LinkedIn Outreach — personalized messages to target buyers at scale',
              'LinkedIn Outreach — personalized connection requests at scale',
            ),
        'Morning Briefing — what moved, and what to do first',
      ],
    },
    {
      id: 'skills-categories',
      section: 'Skills',
      target: 'skills-categories',
      navigateTo: 'skills',
      navigateToSkillsTab: 'browse',
      title: 'Browse by category',
      description:
        'Skills are organized into categories — sales, email, research, and more. Filter to find exactly what you need.',
      icon: Folder,
      bullets: [
        'Category pills for quick filtering',
        'Sort by popularity, recency, or alphabetical',
        'Search across all skill names and descriptions',
      ],
    },
    {
      id: 'skills-my-skills',
      section: 'Skills',
      target: 'skills-my-skills',
      navigateTo: 'skills',
      navigateToSkillsTab: 'browse',
      title: 'Your saved skills',
      description:
        "Skills you've saved or created appear here. Run them with one click or customize them to fit your workflow.",
      icon: Star,
    },
    {
      id: 'skills-discover',
      section: 'Skills',
      target: 'skills-discover',
      navigateTo: 'skills',
      navigateToSkillsTab: 'browse',
      title: 'Discover new workflows',
      description:
        'Browse the skill library to find new automations. Save the ones you like, or use them as inspiration to build your own.',
      icon: Compass,
      tip: 'New skills are added regularly — check back often',
    },
    {
      id: 'skills-build',
      section: 'Skills',
      target: 'skills-build-cta',
      navigateTo: 'skills',
      navigateToSkillsTab: 'browse',
      title: 'Build your own',
      description:
        'Create custom skills by describing what you want automated. No code needed — just write it in plain English.',
      icon: Hammer,
      bullets: [
        'Describe the workflow in natural language',
        'Run it on demand or on a schedule',
        "Test and iterate until it's perfect",
      ],
    },
    {
      id: 'skills-scheduled',
      section: 'Skills',
      target: 'skills-scheduled',
      navigateTo: 'routines',
      title: 'Scheduled automations',
      description:
        "Skills can run on a schedule — daily, weekly, or custom. Set them up once and they'll work in the background while Tindral is open.",
      icon: Clock,
      bullets: [
        'Toggle routines on and off with one click',
        'See when each routine last ran and its next run',
        'Get notified when a scheduled skill completes',
      ],
    },
    {
      id: 'accounts-overview',
      section: 'Accounts',
      target: 'accounts-panel',
      navigateTo: 'accounts',
      title: 'Every account, one place',
      description: personal(
        `A living CRM — what happens with ${companies('your target accounts')} rolls up into a timeline per account. Emails, meetings, LinkedIn touches, all in one view.`,
        'A living CRM — what you and Tindral do with a person or company rolls up into one timeline.',
      ),
      icon: Building2,
      bullets: [
        'Full activity timeline — emails, meetings, LinkedIn touches',
        'The people you know at each company',
        'Log a call or a note in seconds',
      ],
    },
    {
      id: 'accounts-filters',
      section: 'Accounts',
      target: 'accounts-filters',
      navigateTo: 'accounts',
      title: 'Filter by what matters',
      description:
        'Quickly segment accounts by type — people, companies, or all contacts. Find exactly who you need.',
      icon: ListFilter,
      bullets: [
        'Switch between people, companies, and all contacts',
        'Filters update the list instantly',
        'Counts update in real time as your network grows',
      ],
    },
    {
      id: 'accounts-search',
      section: 'Accounts',
      target: 'accounts-search',
      navigateTo: 'accounts',
      title: 'Search across your network',
      description:
        'Find any contact or company instantly. The search matches names, emails, company names, and more.',
      icon: Search,
      tip: 'Type a partial name or company to narrow results fast',
    },
    {
      id: 'accounts-create',
      section: 'Accounts',
      target: 'accounts-create',
      navigateTo: 'accounts',
      title: 'Add contacts manually',
      description:
        'Import your LinkedIn connections or add contacts one at a time. Tindral can research them for you.',
      icon: Plus,
      bullets: [
        'Add a person or a company by hand',
        'Bring your network over with the export from LinkedIn',
        'New contacts appear in your pipeline immediately',
      ],
    },
    {
      id: 'get-started',
      section: 'Finish',
      title: "You're all set",
      description: personal(
        `Pick something to try right now. Tindral already knows your ICP — ${companies('your target buyers')} — and gets smarter the more you use it.`,
        'Pick something to try right now, or explore on your own. Tindral gets smarter the more you use it.',
      ),
      icon: Rocket,
      size: 'large',
      actions: [
        {
          label: hasPicked('leads') ? 'Find leads for me' : 'Find 5 leads for me',
          prompt: 'Find 5 new leads that match my ideal customer profile',
        },
        { label: "I'll explore on my own", prompt: DISMISS },
      ],
    },
  ];
}

/**
 * Built once on import, which keeps each step the same object for as long as the app runs. Nothing
 * is known of the user here, so the general wording is chosen throughout and the last step offers
 * 'Find 5 leads for me'.
 */
export const DEMO_TOUR_STEPS = buildTourSteps({
  selectedSkills: [],
  targetVerticals: null,
  customerType: null,
});
