import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { h } from '../base/element';
import { numberSetting } from './number-setting';
import { redrawKeeping } from './redraw';
import { saveWhenLeft } from './save-when-left';

/** The stored times, by input label. */
let times: Record<string, string>;
const save = vi.fn((name: string, value: string) => {
  times[name] = value;
  draw();
});
const draw = (): void =>
  redrawKeeping(document.body, () =>
    document.body.replaceChildren(
      ...Object.entries(times).map(([name, value]) =>
        saveWhenLeft(h('input', { type: 'time', 'aria-label': name, value }), typed => save(name, typed)),
      ),
    ),
  );
const box = (name: string) => page.getByLabelText(name);

beforeEach(() => {
  save.mockClear();
  times = { Ana: '07:30', Sam: '' };
  draw();
  (box('Ana').element() as HTMLElement).focus();
});
afterEach(() => document.body.replaceChildren());

test('a typed time is saved on blur, and the next input keeps the focus', async () => {
  await userEvent.keyboard('0815');
  draw(); // another device's change, while this one types
  expect(save).not.toHaveBeenCalled();
  await userEvent.click(box('Sam'));
  await expect.poll(() => times.Ana).toBe('08:15');
  await expect.element(box('Sam')).toHaveFocus();
  await userEvent.click(box('Ana'));
  expect(save).toHaveBeenCalledOnce();
});

test('Enter saves and keeps the focus', async () => {
  await userEvent.keyboard('0815{Enter}');
  expect(save).toHaveBeenCalledOnce();
  await expect.element(box('Ana')).toHaveFocus();
});

test('half a time takes nothing away', async () => {
  await userEvent.keyboard('{Backspace}');
  expect(box('Ana').element()).toHaveProperty('value', '');
  draw();
  await expect.element(box('Ana')).toHaveValue('07:30');
  await userEvent.keyboard('{Backspace}');
  await userEvent.click(box('Sam'));
  await expect.element(box('Ana')).toHaveValue('07:30');
  expect(save).not.toHaveBeenCalled();
});

test('what is typed is saved when the app is closed, or left for another one', async () => {
  await userEvent.keyboard('0815');
  const hidden = vi.spyOn(document, 'hidden', 'get').mockReturnValue(true);
  document.dispatchEvent(new Event('visibilitychange', { bubbles: true }));
  hidden.mockRestore();
  expect(times.Ana).toBe('08:15');
  await expect.element(box('Ana')).toHaveFocus();
});

test('an unedited input shows another window’s change, and does not save the old value', async () => {
  times.Ana = '09:00';
  draw();
  await expect.element(box('Ana')).toHaveFocus();
  await expect.element(box('Ana')).toHaveValue('09:00');
  await userEvent.click(box('Sam'));
  await userEvent.click(box('Ana'));
  expect(save).not.toHaveBeenCalled();
});

test.each([
  ['blurs the input in the same task', true],
  ['leaves the focus in the input', false],
])('a touch on a button that %s acts after the save, and is not undone by it', async (_, blurs) => {
  await userEvent.keyboard('0815');
  const reset = h('button', { onclick: () => (times.Ana = '06:00') });
  document.body.append(reset);
  if (blurs) (box('Ana').element() as HTMLElement).blur();
  reset.click();
  draw();
  await userEvent.click(box('Sam'));
  expect(save.mock.calls).toEqual([['Ana', '08:15']]);
  expect(times.Ana).toBe('06:00');
});

test('a text whose record is gone is given back, and can be typed on', async () => {
  const main = h('main', { id: 'page' }, h('h1', null, 'Shots'));
  document.body.replaceChildren(main);
  let isStored = true;
  const drawPage = (): void =>
    redrawKeeping(main, () =>
      main.replaceChildren(
        h('h1', null, 'Shots'),
        ...(isStored ? [saveWhenLeft(h('input', { 'aria-label': 'Shot' }), () => isStored)] : []),
      ),
    );
  drawPage();
  (box('Shot').element() as HTMLElement).focus();
  await userEvent.keyboard('Wide of');
  isStored = false;
  drawPage();
  const kept = page.getByRole('textbox', { name: 'Shot' });
  await expect.element(kept).toHaveFocus();
  await userEvent.keyboard(' the pier');
  drawPage();
  await expect.element(kept).toHaveValue('Wide of the pier');
  await userEvent.click(page.getByRole('button', { name: 'Dismiss' }));
  await expect.element(kept).not.toBeInTheDocument();
});

test('a number typed in Settings is saved when the page is hidden', async () => {
  let hours = 10;
  document.body.replaceChildren(
    numberSetting({ label: 'Day', read: () => hours, save: typed => (hours = typed) }),
  );
  await userEvent.clear(box('Day'));
  await userEvent.keyboard('8');
  const hidden = vi.spyOn(document, 'hidden', 'get').mockReturnValue(true);
  document.dispatchEvent(new Event('visibilitychange', { bubbles: true }));
  hidden.mockRestore();
  expect(hours).toBe(8);
});
