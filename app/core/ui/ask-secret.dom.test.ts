import { afterEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { button, pressNow } from '../../../test/dom';
import { askSecret } from './ask-secret';

const boxes = (): HTMLInputElement[] => [...document.querySelectorAll<HTMLInputElement>('.sheet input')];
const problem = (): string | null | undefined => document.querySelector('.sheet [role=alert]')?.textContent;

afterEach(() => button('Close').query() && pressNow('Close'));

test('a new passphrase is typed twice, by keyboard alone, and refused in words', async () => {
  const answer = askSecret({ title: 'New', confirm: true, numeric: false, minLength: 8 });
  await expect.poll(() => document.activeElement).toBe(boxes()[0]);
  expect(boxes().map(box => [box.ariaLabel, box.type])).toEqual([
    ['Passphrase', 'password'],
    ['Repeat the passphrase', 'password'],
  ]);
  await userEvent.keyboard('seven77{Enter}');
  expect(problem()).toBe('Use at least 8 characters.');
  await userEvent.keyboard(' {Enter}');
  expect(problem()).toBe('The two passphrases differ.');
  await userEvent.tab();
  await userEvent.keyboard('seven77 {Enter}');
  expect(await answer).toBe('seven77 ');
  expect(boxes()).toEqual([]);
});

test.each([
  ['123', '123', 'Use 4 to 20 digits.'],
  ['1'.repeat(21), '1'.repeat(21), 'Use 4 to 20 digits.'],
  ['12a4', '12a4', 'Use 4 to 20 digits.'],
  ['٠١٢٣', '٠١٢٣', 'Use 4 to 20 digits.'],
  ['1234', '', 'The two PINs differ.'],
])('a new PIN "%s", then "%s": %s', async (first, second, words) => {
  void askSecret({ title: 'New PIN', confirm: true });
  const [pin, again] = boxes() as [HTMLInputElement, HTMLInputElement];
  pin.value = first;
  again.value = second;
  pressNow('Save');
  expect(problem()).toBe(words);
});

test.each(['Cancel', 'Close'])('%s gives nothing, whatever was typed', async way => {
  const answer = askSecret({ title: 'PIN' });
  (boxes()[0] as HTMLInputElement).value = '1234';
  pressNow(way);
  expect(await answer).toBeNull();
});

test('the delayed focus does not leave the second input', () => {
  vi.useFakeTimers();
  void askSecret({ title: 'New PIN', confirm: true });
  const [, again] = boxes();
  again?.focus();
  vi.runAllTimers();
  vi.useRealTimers();
  expect(document.activeElement).toBe(again);
});
