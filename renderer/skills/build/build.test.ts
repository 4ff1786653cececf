// @vitest-environment happy-dom
import { beforeEach, describe, expect, test } from 'vitest';
import { loadSkillDraft } from '../store/skill-memory';
import { DraftKeeper } from './draft-keeper';
import { NO_FIELDS } from './fields';
import { isStepList, parseSteps, serializeSteps, withoutEmptySteps } from './steps';
import { SKILL_TEMPLATES } from './templates';

// Each row is a text and what it becomes after being parsed and written again. Numbers are counted
// anew from 1, so '7) A' comes back as '1. A'. Sub-steps are written with three spaces and a dash,
// whatever mark they had, but a dash with no step above it, as in '- a', stays as text of a new
// step.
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
  // Empty steps and sub-steps go and the rest is renumbered, so B moves from 3 to 2. A list with
  // nothing empty keeps its own marks, and a text that is no list is left alone.
  expect(withoutEmptySteps('1. A\n2. \n3. B\n   - ')).toBe('1. A\n2. B');
  expect(withoutEmptySteps('2) A')).toBe('2) A');
  expect(withoutEmptySteps('Text\n2. ')).toBe('Text\n2. ');
});

describe('the draft of a form', () => {
  beforeEach(() => localStorage.clear());
  const named = (name: string) => ({ fields: { ...NO_FIELDS, name }, isDirty: name !== '' });
  const stored = () => loadSkillDraft('new')?.name;

  test('is kept with every change, until the form holds none or its work is done', () => {
    const keeper = new DraftKeeper('new', NO_FIELDS);
    keeper.follow(named(''));
    expect(stored()).toBeUndefined();
    keeper.follow(named('A'));
    expect(stored()).toBe('A');
    keeper.follow(named(''));
    expect(stored()).toBeUndefined();
    keeper.follow(named('B'));
    keeper.forget();
    expect(stored()).toBeUndefined();
  });

  test('is offered later, and only newer writing takes its place', () => {
    // Dropping a keeper without forget stands for a quit: the draft stays in storage for the next
    // one.
    new DraftKeeper('new', NO_FIELDS).follow(named('Old'));

    const later = new DraftKeeper('new', NO_FIELDS);
    expect(later.offer?.name).toBe('Old');
    later.follow(named(''));
    expect(stored()).toBe('Old');
    later.follow(named('New'));
    expect(stored()).toBe('New');
    // The offer is still undecided, so forget writes 'Old' back over 'New' instead of clearing.
    later.forget();
    expect(stored()).toBe('Old');

    later.follow(named('New'));
    later.discard();
    expect(stored()).toBe('New');
    later.forget();
    expect(stored()).toBeUndefined();
  });

  test('that AI wrote does not push out what the user wrote', () => {
    new DraftKeeper('new', NO_FIELDS).follow(named('Mine'));
    const generated = named('Generated');
    // Opened with the generated fields and then told of the same ones, the keeper sees no writing
    // by the user, even though isDirty is true, and puts 'Mine' back.
    new DraftKeeper('new', generated.fields).follow(generated);
    expect(stored()).toBe('Mine');
  });
});
