import { beforeEach, expect, test } from 'vitest';
import { find, toasts } from '../../../test/dom';
import { db, replace, upsert } from '../../core/store/database';
import { blank } from '../../core/store/model';
import { openSettingsSection, reveal, settingsPanels, templateCard } from '../../core/ui/settings-section';
import { plugFolders } from '../plugs';
import { settings } from './section';

plugFolders();
await settingsPanels.load();

let end: (() => void) | null;

/** Renders the section as the host does. */
function draw(): void {
  end?.();
  const card = document.createElement('section');
  document.getElementById('page')?.replaceChildren(card);
  end = settings.render(card) ?? null;
}
const isOpen = (title: string): boolean | undefined =>
  document.querySelector<HTMLDetailsElement>(`details[data-s="${title}"]`)?.open;

beforeEach(() => {
  localStorage.clear();
  replace(blank());
  end = null;
  document.body.innerHTML = '<main id="page"></main>';
  draw();
});

test('a section opens with its group, and stays open across a re-render', async () => {
  const group = document.querySelector<HTMLDetailsElement>('[data-s="General"]');
  if (group) group.open = false;
  expect([isOpen('General'), isOpen('Profile')]).toEqual([false, false]);
  window.huvoGo = () => Promise.resolve(draw());

  expect(await openSettingsSection('Profile')).toBe(true);
  expect([isOpen('General'), isOpen('Profile')]).toEqual([true, true]);
  expect(document.activeElement?.textContent).toContain('Profile');
  reveal('Work & billing');
  await Promise.resolve();
  draw();
  expect([isOpen('Profile'), isOpen('Hours & breaks')]).toEqual([true, false]);

  expect(await openSettingsSection('Nothing of the kind')).toBe(false);
});

test('a project template’s card is found by its id', () => {
  upsert('projectTemplates', { id: 'tpl-"1"', name: 'Car shoot' });
  draw();
  expect(templateCard('tpl-"1"')?.textContent).toContain('Car shoot');
  expect(templateCard('tpl-2')).toBeNull();
});

test('a device preference shows beside the title at once, and invalid values are refused', () => {
  const state = (): string | undefined =>
    document.querySelector('[data-s="Hours & breaks"] .ss-status')?.textContent;
  const type = (label: string, value: string): string => {
    const box = [...document.querySelectorAll('label')]
      .find(({ textContent }) => textContent.startsWith(label))
      ?.querySelector('input');
    if (!box) throw new Error(`No box is called ${label}`);
    box.value = value;
    box.dispatchEvent(new Event('change', { bubbles: true }));
    return box.value;
  };
  expect(state()).toBe('10 h day · 30 min break');
  expect(['9.5', '', '0.5', '30'].map(hours => type('Standard day', hours))).toEqual([
    '9.5',
    '9.5',
    '9.5',
    '9.5',
  ]);
  expect(['45', '0'].map(minutes => type('Approved break', minutes))).toEqual(['45', '45']);
  expect(state()).toBe('9.5 h day · 45 min break');
  expect(localStorage.getItem('huvo-stdday')).toBe('9.5');
});

test('a new money sign keeps the space after it, and tells whoever has invoices that it is for all of them', () => {
  const type = (sign: string): void => {
    const box = find<HTMLInputElement>('input[placeholder="$"]');
    box.value = sign;
    box.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter' }));
  };
  type('£');
  upsert('bookings', { id: 'job', date: '2026-03-10', invoice: { number: 'INV-1' } });
  type(' £');
  expect(toasts()).toEqual([]);
  type(' CHF ');
  expect(db.profile.currency).toBe('CHF ');
  expect(toasts()).toEqual(['All your quotes and invoices now show CHF, earlier ones too']);
});
