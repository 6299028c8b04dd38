/*
 * Drives the role picker as a user would, mostly by keyboard, from a button in a sheet like the
 * one a form uses. The helpers read what is visible, focused or announced, and `onPick` records
 * what the picker reports. Each test starts with one stored role that nobody has and one that
 * exists only on a crew member, and ends by closing every sheet.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { button, doubleClick, press, texts, toasts } from '../../../test/dom';
import { h } from '../../core/base/element';
import { replace } from '../../core/store/database';
import { blank } from '../../core/store/model';
import { sheet } from '../../core/ui/sheet';
import '../../styles.css';
import { pickRole } from './role-picker';

const onPick = vi.fn();
const menu = (): Element | null => document.querySelector('.role-menu');
/**
 * `textContent` joins neighbouring elements without a space, which is why expected texts look like
 * "Jib assistantIn use".
 */
const focused = (): string | undefined => document.activeElement?.textContent;
const openGroups = (): string[] => texts('details[open] summary b');
/**
 * Options inside a closed group have no client rectangles and are left out. Taking the first
 * `span` leaves out the tick.
 */
const current = (): string[] =>
  [...document.querySelectorAll('[aria-current] > span:first-child')]
    .filter(option => option.getClientRects().length)
    .map(option => option.textContent);
const spoken = (): string | undefined => document.getElementById('sr-live')?.textContent;

/** Opens the picker from a button in a sheet, as a form's role field does. */
function open(role = ''): void {
  const opener = h('button', { type: 'button', onclick: () => pickRole({ current: role, onPick }) }, 'Role');
  sheet('Form', opener);
  // `click()` doesn't move focus, so the button is focused first. That gives the picker a place to
  // return focus to.
  opener.focus();
  opener.click();
}

beforeEach(() => {
  const db = blank();
  db.myRoles = [{ id: 'myrole:drone wrangler', name: 'Drone wrangler' }];
  db.crew = [{ id: 'jo', role: 'Jib assistant' }];
  replace(db);
  onPick.mockClear();
});
afterEach(async () => {
  // The first Escape may only clear the search, so each round presses it twice.
  while (document.querySelector('.sheet')) await userEvent.keyboard('{Escape}{Escape}');
});

// " Focus Puller " is another name for the listed 1st AC, so Camera opens. "jib ASSISTANT" isn't
// listed and is found among the custom roles, whatever its case.
test.each([
  { role: '', groups: [], marked: [], at: /^⭐My roles/ },
  {
    role: ' Focus Puller ',
    groups: ['Camera'],
    marked: ['1st ACFocus Puller, First Assistant Camera, First AC, 1AC'],
    at: /^1st AC/,
  },
  { role: 'jib ASSISTANT', groups: ['My roles'], marked: ['Jib assistantIn use'], at: /^Jib/ },
])('with the role $role, the menu opens at it', ({ role, groups, marked, at }) => {
  open(role);
  expect(openGroups()).toEqual(groups);
  expect(current()).toEqual(marked);
  expect(focused()).toMatch(at);
  expect(button('Clear the role').query() !== null).toBe(!!role);
});

test('any name finds a role, and the first one is picked by Enter', async () => {
  open('Focus Puller');
  await userEvent.keyboard('focus puller');
  // While searching, the option carries the name that was typed and marks it as current. Clearing
  // the search brings back the group with the catalogue name.
  expect(current()).toEqual(['Focus PullerSame as 1st AC · Camera']);

  await userEvent.keyboard('{Escape}');
  expect(current()).toEqual(['1st ACFocus Puller, First Assistant Camera, First AC, 1AC']);
  await userEvent.keyboard('dp{Enter}');
  expect(onPick.mock.calls).toEqual([['DP']]);
  expect(menu()).toBeNull();
  expect(focused()).toBe('Role');
});

test('a role that is not listed can be typed in either input', async () => {
  open();
  // Two spaces and lower case still find the existing role, so its stored spelling is reported and
  // not the typed one.
  await userEvent.keyboard('jib  assistant{Enter}');
  open();
  await userEvent.keyboard('Owl handler');
  await press('Use “Owl handler” as the role');
  open();
  // With nothing typed, the button asks for a role and reports nothing, so `onPick` ends up with
  // three calls.
  await press('Use this role');
  expect(toasts()).toEqual(['Type the role first']);
  await userEvent.keyboard('dop{Enter}');
  expect(onPick.mock.calls).toEqual([['Jib assistant'], ['Owl handler'], ['DOP']]);
});

test('Escape clears the search first, then closes only the picker', async () => {
  open('Gaffer');
  await userEvent.keyboard('x{Escape}');
  expect(menu()).not.toBeNull();
  await userEvent.keyboard('{Escape}');
  expect(menu()).toBeNull();
  expect(onPick).not.toHaveBeenCalled();
  expect(focused()).toBe('Role');

  await press('Role');
  await press('Clear the role');
  // Clearing reports an empty string, unlike closing with Escape, which reports nothing.
  expect(onPick.mock.calls).toEqual([['']]);
});

test('Up and Down move through the visible controls, and the form below is inert', async () => {
  open();
  const form = document.querySelector<HTMLElement>('.sheet');
  expect(form?.inert).toBe(true);
  await userEvent.keyboard('{ArrowDown}');
  expect(focused()).toMatch(/^💼Producing/);
  // Enter opens "My roles", so the next Down reaches its first row and not the next group.
  await userEvent.keyboard('{ArrowUp}{Enter}{ArrowDown}');
  expect(focused()).toBe('Drone wrangler');
  await userEvent.keyboard('{ArrowUp}{ArrowUp}{ArrowUp}{ArrowUp}');
  expect(document.activeElement).toBe(page.getByLabelText('Search roles').element());
  await userEvent.keyboard('gaffer{ArrowDown}');
  expect(focused()).toMatch(/^Gaffer/);
  // Holds the key for nine repeats, which is enough to get past the results to the last control.
  await userEvent.keyboard(`{ArrowDown>9/}`);
  expect(focused()).toBe('Use this role');
});

test('one group is open at a time', async () => {
  open('Gaffer');
  // The first click closes Lighting and opens Producing, which can move the groups under the
  // pointer. The second must not toggle whatever is there now.
  await doubleClick(page.getByText('Producing', { exact: true }));
  await expect.poll(openGroups).toEqual(['Producing']);
});

test('a custom role can be forgotten only if nobody has it', async () => {
  open('Jib assistant');
  // "Jib assistant" belongs to a crew member, so only "Drone wrangler" can be forgotten.
  expect(button(/^Forget/).elements()).toHaveLength(1);
  await press('Forget Drone wrangler');
  await expect.poll(spoken).toBe('Drone wrangler forgotten');
  expect(focused()).toMatch(/^⭐My roles.*1 role$/);
});

test('the result count is announced once typing pauses', () => {
  open();
  const box = page.getByLabelText('Search roles').element() as HTMLInputElement;
  // Time is faked only after the picker has opened, so the test controls the delay that typing
  // starts.
  vi.useFakeTimers();
  const early: boolean[] = [];
  for (const typed of ['steadicam operato', 'steadicam operator']) {
    box.value = typed;
    box.dispatchEvent(new Event('input'));
    // Stops at 499 ms after each input, when no count may have been spoken yet. The second input
    // arrives within the first one's pause, so a single count follows for the final text.
    vi.advanceTimersByTime(499);
    early.push(!!spoken()?.endsWith('found'));
  }
  vi.runAllTimers();
  vi.useRealTimers();
  expect([...early, spoken()]).toEqual([false, false, '1 role found']);
});
