import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { button, press } from '../../../test/dom';
import { db, replace, subscribe, upsert } from '../../core/store/database';
import { blank, type ProjectTemplate } from '../../core/store/model';
import { redrawKeeping } from '../../core/ui/redraw';
import { templateFor } from '../workflow/checklists';
import { templatesPanel } from './checklist-editor';
import { pickTemplate } from './pick';
import { projectTemplatesPanel } from './templates-panel';

const settings = document.createElement('div');
let stop: () => void;

/** Mounts the panel as Settings does, re-rendering it after every change. */
function host(panel: () => HTMLElement): void {
  const render = (): void => redrawKeeping(settings, () => settings.replaceChildren(panel()));
  render();
  stop = subscribe(render);
}
const textbox = (name: string) => page.getByRole('textbox', { name, exact: true });

beforeEach(() => {
  replace(blank());
  document.body.replaceChildren(settings);
  stop = () => undefined;
});
afterEach(() => {
  stop();
  document.body.replaceChildren();
});

test('a checklist is saved on blur, and the next textarea keeps the focus', async () => {
  upsert('projectTemplates', { id: 'tpl-1', name: 'Car shoot', base: 'other' });
  host(templatesPanel);
  await page.getByText('📐 Car shoot (yours)').click();
  const [first, next] = ['Enquiry', 'Quoted'].map(stage =>
    textbox(`📐 Car shoot (yours): ${stage} checklist`),
  );
  await first!.fill(' Brief \n\nBudget range known');
  await userEvent.keyboard('{Tab}');
  await expect.poll(() => db.templates['tpl-1']).toEqual({ Enquiry: ['Brief', 'Budget range known'] });
  await expect.element(next!).toHaveFocus();
  await expect.element(first!).toHaveValue('Brief\nBudget range known');
  expect(page.getByText('customised').elements()).toHaveLength(1);

  await next!.fill('');
  await first!.click();
  await expect.poll(() => db.templates['tpl-1']).toHaveProperty('Quoted', []);
  await press(/^Reset this type/);
  expect(Object.keys(db.templates).sort()).toEqual(['fieldTimes', 'updatedAt']);
  await expect.element(next!).toHaveValue(
    templateFor('other')
      .Quoted.map(({ text }) => text)
      .join('\n'),
  );
});

test('unsaved checklist text survives a re-render and is saved on blur', async () => {
  host(templatesPanel);
  await page.getByText('Wedding').click();
  const cake = textbox('Wedding: Shot checklist');
  await cake.fill('Cake cut');
  upsert('crew', { name: 'Ana' });
  await expect.element(cake).toHaveValue('Cake cut');
  await userEvent.keyboard('{Tab}');
  await expect.poll(() => db.templates.wedding).toEqual({ Shot: ['Cake cut'] });
});

test('a template created from the empty picker is picked at once', async () => {
  const onPick = vi.fn<(template: ProjectTemplate) => void>();
  pickTemplate(onPick);
  await expect.element(page.getByText(/^No templates yet/)).toBeVisible();
  await press('+ New template');
  await textbox('Template name').fill('Podcast');
  await textbox('Icon (an emoji)').fill('👨‍👩‍👧');
  await press('Save');
  expect(onPick).toHaveBeenCalledExactlyOnceWith(db.projectTemplates[0]);
  expect(db.projectTemplates).toMatchObject([
    { id: expect.stringMatching(/^tpl-/) as string, name: 'Podcast', icon: '👨', base: 'other' },
  ]);
});

test('the picker summarises what each template contains', async () => {
  const onPick = vi.fn();
  upsert('projectTemplates', {
    id: 'tpl-1',
    name: 'Car shoot',
    start: '07:00',
    kits: ['k'],
    crew: ['a', 'b'],
    deliverables: [{}],
  });
  upsert('projectTemplates', { id: 'tpl-2', name: 'Plain', icon: '🎙', base: 'doc', end: '18:00' });
  pickTemplate(onPick);
  await expect.element(page.getByText('07:00 · 1 kit · 2 crew · 1 deliverable')).toBeVisible();
  await page.getByRole('button', { name: /🎙 Plain.*Documentary/ }).click();
  expect(onPick).toHaveBeenCalledExactlyOnceWith(db.projectTemplates[1]);
});

test('templates are copied, changed and deleted in Settings', async () => {
  upsert('gear', { id: 'cam', name: 'Camera', qty: 3 });
  upsert('projectTemplates', {
    id: 'tpl-1',
    name: 'Car shoot',
    gear: ['cam'],
    gearQty: { cam: 2 },
    deliverables: [{ name: 'Film' }],
    base: 'doc',
  });
  upsert('bookings', { id: 'b', date: '2026-05-04', type: 'tpl-1' });
  host(projectTemplatesPanel);
  await press(/^Duplicate/);
  await expect.element(page.getByText('📐 Car shoot (copy)')).toBeVisible();

  await button(/^Edit/).first().click();
  // The decimal keypad of an iPhone has no minus.
  await expect.element(page.getByLabelText('Due (days after shoot)')).not.toHaveAttribute('inputmode');
  await page.getByRole('checkbox', { name: 'Camera' }).click();
  await press('Save');
  expect(db.projectTemplates[0]).toMatchObject({ gear: [], gearQty: {} });
  expect(db.projectTemplates[1]).toMatchObject({ gear: ['cam'], gearQty: { cam: 2 } });

  vi.spyOn(window, 'confirm').mockReturnValue(true);
  await button(/^Edit/).first().click();
  await press('Delete');
  await expect.poll(() => db.projectTemplates).toHaveLength(1);
  expect(db.bookings[0]?.type).toBe('doc');
  expect(page.getByText('📐 Car shoot', { exact: true }).query()).toBeNull();
});
