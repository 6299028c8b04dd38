import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { h } from '../../core/base/element';
import { replace } from '../../core/store/database';
import { blank } from '../../core/store/model';
import { sheet } from '../../core/ui/sheet';
import '../../styles.css';
import { pickRole } from './role-picker';

const onPick = vi.fn();
const menu = (): Element | null => document.querySelector('.role-menu');
const focused = (): string | undefined => document.activeElement?.textContent;
const openGroups = (): string[] =>
  [...document.querySelectorAll('details[open] summary b')].map(name => name.textContent);
const current = (): string[] =>
  [...document.querySelectorAll('[aria-current] > span:first-child')]
    .filter(option => option.getClientRects().length)
    .map(option => option.textContent);
const spoken = (): string | undefined => document.getElementById('sr-live')?.textContent;
const button = (name: string | RegExp) => page.getByRole('button', { name });

/** From a form, as the role field does it. */
function open(role = ''): void {
  const opener = h('button', { type: 'button', onclick: () => pickRole({ current: role, onPick }) }, 'Role');
  sheet('Form', opener);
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
  while (document.querySelector('.sheet')) await userEvent.keyboard('{Escape}{Escape}');
});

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
  expect(current()).toEqual(['Focus PullerSame as 1st AC · Camera']);

  await userEvent.keyboard('{Escape}');
  expect(current()).toEqual(['1st ACFocus Puller, First Assistant Camera, First AC, 1AC']);
  await userEvent.keyboard('dp{Enter}');
  expect(onPick.mock.calls).toEqual([['DP']]);
  expect(menu()).toBeNull();
  expect(focused()).toBe('Role');
});

test('a role that the list lacks can be typed in either box', async () => {
  open();
  await userEvent.keyboard('jib  assistant{Enter}');
  open();
  await userEvent.keyboard('Owl handler');
  await button('Use “Owl handler” as the role').click();
  open();
  await button('Use this role').click();
  expect(document.querySelector('.toast')?.textContent).toBe('Type the role first');
  await userEvent.keyboard('dop{Enter}');
  expect(onPick.mock.calls).toEqual([['Jib assistant'], ['Owl handler'], ['DOP']]);
});

test('Escape empties the search first, then closes the menu and no more', async () => {
  open('Gaffer');
  await userEvent.keyboard('x{Escape}');
  expect(menu()).not.toBeNull();
  await userEvent.keyboard('{Escape}');
  expect(menu()).toBeNull();
  expect(onPick).not.toHaveBeenCalled();
  expect(focused()).toBe('Role');

  await button('Role').click();
  await button('Clear the role').click();
  expect(onPick.mock.calls).toEqual([['']]);
});

test('Up and Down reach what can be seen, and the form under the menu is out of reach', async () => {
  open();
  const form = document.querySelector<HTMLElement>('.sheet');
  expect(form?.inert).toBe(true);
  await userEvent.keyboard('{ArrowDown}');
  expect(focused()).toMatch(/^💼Producing/);
  await userEvent.keyboard('{ArrowUp}{Enter}{ArrowDown}');
  expect(focused()).toBe('Drone wrangler');
  await userEvent.keyboard('{ArrowUp}{ArrowUp}{ArrowUp}{ArrowUp}');
  expect(document.activeElement).toBe(page.getByLabelText('Search roles').element());
  await userEvent.keyboard('gaffer{ArrowDown}');
  expect(focused()).toMatch(/^Gaffer/);
  await userEvent.keyboard(`{ArrowDown>9/}`);
  expect(focused()).toBe('Use this role');
});

test('one group is open at a time', async () => {
  open('Gaffer');
  await page.getByText('Producing', { exact: true }).click();
  await expect.poll(openGroups).toEqual(['Producing']);
});

test('a role of the person’s own is forgotten only where nobody has it', async () => {
  open('Jib assistant');
  expect(button(/^Forget/).elements()).toHaveLength(1);
  await button('Forget Drone wrangler').click();
  await expect.poll(spoken).toBe('Drone wrangler forgotten');
  expect(focused()).toMatch(/^⭐My roles.*1 role$/);
});

test('the count is spoken once the typing pauses', () => {
  open();
  const box = page.getByLabelText('Search roles').element() as HTMLInputElement;
  vi.useFakeTimers();
  const early: boolean[] = [];
  for (const typed of ['steadicam operato', 'steadicam operator']) {
    box.value = typed;
    box.dispatchEvent(new Event('input'));
    vi.advanceTimersByTime(499);
    early.push(!!spoken()?.endsWith('found'));
  }
  vi.runAllTimers();
  vi.useRealTimers();
  expect([...early, spoken()]).toEqual([false, false, '1 role found']);
});
