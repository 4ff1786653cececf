// @vitest-environment happy-dom
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { loadSkillDraft } from '../store/skill-memory';
import { DraftKeeper } from './draft-keeper';
import { NO_FIELDS } from './fields';
import { isStepList, parseSteps, serializeSteps, withoutEmptySteps } from './steps';
import { SKILL_TEMPLATES } from './templates';

test.each([
  ['7) A\n  b) c', '1. A\n   - c'],
  ['3. A\n\n    • b\n- c\n1. D', '1. A\n   - b\n   - c\n2. D'],
  ['- a\n1. B', '1. - a\n2. B'],
  ['1. A\n b. c', '1. A\n2. b. c'],
  ['1. A\n2. \n   - \n3.', '1. A\n2. \n   - \n3. '],
  ['---\n3.5 percent', '1. ---\n2. 3.5 percent'],
  [' \n', ''],
])('%j is edited as %j', (text, written) => {
  expect(serializeSteps(parseSteps(text))).toBe(written);
});

test('only a list of steps is edited as one', () => {
  for (const { instructions } of SKILL_TEMPLATES) expect(isStepList(instructions)).toBe(true);
  for (const text of ['# Title\n1. A', '1. A\nmore', '- a']) expect(isStepList(text)).toBe(false);
  expect(withoutEmptySteps('1. A\n2. \n3. B\n   - ')).toBe('1. A\n2. B');
  expect(withoutEmptySteps('2) A')).toBe('2) A');
  expect(withoutEmptySteps('Text\n2. ')).toBe('Text\n2. ');
});

describe('the draft of a form', () => {
  beforeEach(() => {
    localStorage.clear();
    vi.useFakeTimers();
  });
  afterEach(() => vi.useRealTimers());
  const named = (name: string) => ({ fields: { ...NO_FIELDS, name }, isDirty: name !== '' });
  const stored = () => loadSkillDraft('new')?.name;

  test('is kept while there are changes, and at once when the form closes', () => {
    const keeper = new DraftKeeper('new', NO_FIELDS);
    keeper.follow(named(''));
    vi.runAllTimers();
    expect(stored()).toBeUndefined();
    keeper.follow(named('A'));
    vi.advanceTimersByTime(1499);
    expect(stored()).toBeUndefined();
    vi.advanceTimersByTime(1);
    expect(stored()).toBe('A');
    keeper.follow(named('AB'));
    keeper.flush();
    expect(stored()).toBe('AB');
    keeper.follow(named(''));
    expect(stored()).toBeUndefined();

    keeper.follow(named('C'));
    keeper.end();
    keeper.flush();
    vi.runAllTimers();
    expect(stored()).toBeUndefined();
  });

  test('is offered later, and only newer writing takes its place', () => {
    const left = new DraftKeeper('new', NO_FIELDS);
    left.follow(named('Old'));
    left.flush();

    const untouched = new DraftKeeper('new', NO_FIELDS);
    expect(untouched.offer?.name).toBe('Old');
    untouched.follow(named(''));
    vi.runAllTimers();
    untouched.end();
    expect(stored()).toBe('Old');

    const written = new DraftKeeper('new', NO_FIELDS);
    written.follow(named('New'));
    vi.runAllTimers();
    expect(stored()).toBe('Old');
    written.flush();
    expect(stored()).toBe('New');

    const decided = new DraftKeeper('new', NO_FIELDS);
    decided.discard();
    expect(stored()).toBeUndefined();
  });
});
