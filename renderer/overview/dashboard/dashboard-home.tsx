/*
 * Puts together the home page from the connection, the routines and the action history. Without a
 * connection `ConnectionCard` takes its place. `Dashboard` reads the data once and hands parts of
 * it to the cards, and one clock drives the greeting, the list of what is done and the quick
 * actions. Clicks on quick actions end in `sendMessage`.
 */
import { dateFormat } from '../../app/date-format';
import { useNow } from '../../app/timers';
import { useUI } from '../../app/ui-state';
import { useActionHistory, useConnection } from '../../chat';
import { useRoutines } from '../../routines';
import { ConnectionCard } from './connection-card';
import styles from './dashboard-home.module.css';
import { getGreeting } from './greetings';
import { usePersona } from './persona';
import { getContextActions, icpSnippet } from './quick-actions';
import { RoutinesSummary } from './routines-summary';
import { doneOn, upcoming } from './today';
import { TodayCard } from './today-card';
import { UpcomingCard } from './upcoming-card';

/** What an empty conversation shows: the day so far, what comes next, and ways to begin. */
export function DashboardHome() {
  // `Dashboard` is a component of its own so that its hooks for routines, history and the clock
  // run only while connected.
  const isConnected = useConnection().status === 'connected';
  return isConnected ? <Dashboard /> : <ConnectionCard />;
}

function Dashboard() {
  const { sendMessage: ask } = useUI();
  const { routines = [], runs = [], isRunning = false } = useRoutines().data ?? {};
  const actions = useActionHistory();
  // The window may stand open over night.
  const now = useNow(60_000);
  const done = doneOn(now, runs, actions);
  // Either sign is enough, as the list of runs may be empty while a routine's counter is above
  // zero. Without both, `RoutinesSummary` gets undefined and offers the set-up, even if routines
  // exist.
  const hasRun = runs.length > 0 || routines.some(({ runCount }) => runCount > 0);
  const next = upcoming(routines);

  return (
    <div className={styles.dashboard} data-demo-tour="dashboard-home">
      <Greeting now={now} />
      <RoutinesSummary
        routines={hasRun ? routines : undefined}
        isRunning={isRunning}
        doneToday={done.runs.length + done.actions.length}
      />
      {next.length > 0 && <UpcomingCard routines={next} runs={runs} />}
      <TodayCard {...done} />
      <QuickActions hour={now.getHours()} onAsk={ask} />
    </div>
  );
}

const dayOfWeek = dateFormat({ weekday: 'long', month: 'long', day: 'numeric' }, 'en-US');

function Greeting({ now }: { now: Date }) {
  const persona = usePersona();
  const { firstName = '' } = useUI().user;
  // The persona's name goes before the account's first name. With the first name "Lena", a persona
  // named "Lena K." is called "Lena", while one named "Maya" stays "Maya".
  const { name = firstName } = persona;
  // Nobody is greeted by their full name.
  const called = firstName && name.startsWith(firstName) ? firstName : name;
  // Undefined as long as the persona tells nothing about customers; the line under the greeting
  // then shows the date.
  const target = icpSnippet(persona);
  // The pattern matches a closing question mark or the bare end, so the name lands before the
  // mark: "Good morning" becomes "Good morning, Lena". With no name the greeting stays as it is.
  return (
    <header className={styles.greeting} data-demo-tour="home-greeting">
      {/* "Working late, Lena?" */}
      <h1>
        {getGreeting(now.getHours()).replace(/\??$/, (end) => (called && `, ${called}`) + end)}
      </h1>
      <p>{target ? `Targeting ${target}` : dayOfWeek(now)}</p>
    </header>
  );
}

function QuickActions({ hour, onAsk }: { hour: number; onAsk: (prompt: string) => void }) {
  // The same query key as in `Greeting`, so both share one cached persona. Until it has loaded the
  // prompts are the general ones.
  const persona = usePersona();
  return (
    <section data-demo-tour="dashboard-quick-actions" aria-labelledby="quick-actions">
      <h2 id="quick-actions">Quick actions</h2>
      <div className={styles.actions}>
        {getContextActions(persona, hour).map(({ id, label, prompt, icon: Icon }) => (
          <button
            key={id}
            type="button"
            className={styles.press}
            title={prompt}
            data-demo-tour={id === 'find-leads' ? id : undefined}
            onClick={() => onAsk(prompt)}
          >
            <Icon aria-hidden />
            {label}
          </button>
        ))}
      </div>
    </section>
  );
}
