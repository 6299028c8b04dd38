import { afterEach, expect, test, vi } from 'vitest';
import { find } from '../../../test/dom';
import '../../styles.css';
import { watchKeyboard } from './keyboard';
import { sheet, sheetFoot } from './sheet';

afterEach(() => {
  vi.unstubAllGlobals();
  document.documentElement.style.removeProperty('--keyboard');
});

test('a sheet’s foot stays above a keyboard that is drawn over the page, and zooming doesn’t lift it', () => {
  const view = Object.assign(new EventTarget(), { height: innerHeight, offsetTop: 0, scale: 1 });
  vi.stubGlobal('visualViewport', view);
  watchKeyboard();
  const { close } = sheet('Form', [
    ...Array.from({ length: 40 }, () => document.createElement('p')),
    sheetFoot('Save'),
  ]);
  const end = (): number => Math.round(find('.sheet-foot').getBoundingClientRect().bottom);
  const rest = end();
  const keyboardAt = innerHeight - 250;
  Object.assign(view, { height: keyboardAt }).dispatchEvent(new Event('resize'));
  expect(end()).toBeLessThanOrEqual(keyboardAt);
  expect(find('.sheet-head').getBoundingClientRect().top).toBeGreaterThanOrEqual(0);
  Object.assign(view, { scale: 2 }).dispatchEvent(new Event('resize'));
  expect(end()).toBe(rest);
  close();
});
