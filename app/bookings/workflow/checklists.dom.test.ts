import { beforeEach, expect, test } from 'vitest';
import { byId, db, replace, update, upsert } from '../../core/store/database';
import { blank, type Booking } from '../../core/store/model';
import { allComplete, itemId, itemsFor, progress, templateFor } from './checklists';
import { baseType, typeLabel, typeOptions } from './job-types';
import { PHASE, slugStatus, STAGES, stageIndex, type Stage } from './stages';
import { addCustomItem, removeCustomItem, setCheck, setChecks, setStage } from './ticks';

beforeEach(() => replace(blank()));

const booking = (fields: Partial<Booking> = {}): Booking => {
  upsert('bookings', { id: 'b', date: '2026-05-04', status: 'Enquiry', type: 'other', ...fields });
  return stored();
};
const stored = (): Booking => byId('bookings', 'b')!;
const write = (type: string, stage: Stage, lines: string[]): void =>
  void update(copy => (copy.templates[type] = { [stage]: lines }));
const ids = (stage: Stage): string[] => itemsFor(stored(), stage).map(({ id }) => id);
const done = (stage: Stage): string[] =>
  itemsFor(stored(), stage)
    .filter(item => item.done)
    .map(({ text }) => text);

test('each stage has an index, a phase and a CSS slug', () => {
  expect(['Prepped', 'Shot', 'In post', 'Cancelled'].map(name => [stageIndex(name), PHASE(name)])).toEqual([
    [3, 'Pre-production'],
    [4, 'Production'],
    [5, 'Post-production'],
    [0, 'Pre-production'],
  ]);
  expect(['In post', 'Cancelled', '', undefined].map(slugStatus)).toEqual([
    'in-post',
    'cancelled',
    'enquiry',
    'enquiry',
  ]);
});

test.each([
  ['other', 42],
  ['music', 44],
  ['realestate', 44],
  ['doc', 44],
  ['brand', 45],
  ['corporate', 45],
  ['event', 45],
  ['wedding', 45],
  ['vertical', 46],
  ['series', 47],
  ['social', 48],
  ['short', 48],
  ['feature', 49],
  ['a template deleted elsewhere', 42],
  ['constructor', 42],
])('a job of type %s starts with %i lines, each with an id of its own', (type, lines) => {
  const items = STAGES.flatMap(stage => itemsFor(booking({ type }), stage));
  expect(items).toHaveLength(lines);
  expect(new Set(items.map(({ id }) => id)).size).toBe(lines);
  expect(items.every(({ id }) => !id.includes('~'))).toBe(true);
});

test.each([
  ['Quoted', 'Quote / estimate sent', 'quoted:quote-estimate-sent'],
  ['Prepped', 'Shot list / storyboard done', 'prepped:shot-list-storyboard-done'],
  ['In post', 'Rough cut sent for review (v1)', 'in-post:rough-cut-sent-for-review-v1'],
])('in stage %s, the line %j has the id %s', (stage, text, id) => expect(itemId(stage, text)).toBe(id));

test("project templates are listed first, and use their own checklists or their base type's", () => {
  upsert('projectTemplates', { id: 'tpl-1', name: 'Car shoot', base: 'wedding' });
  expect(typeOptions().slice(0, 2)).toEqual([
    ['tpl-1', '📐 Car shoot'],
    ['brand', 'Brand / commercial'],
  ]);
  expect(['tpl-1', 'doc', 'gone', ''].map(typeLabel)).toEqual(['Car shoot', 'Documentary', 'Other', 'Other']);
  expect(['tpl-1', 'doc', 'gone', ''].map(baseType)).toEqual(['wedding', 'doc', 'gone', 'other']);

  write('wedding', 'Prepped', ['Only on weddings']);
  expect(
    templateFor('tpl-1')
      .Prepped.slice(-2)
      .map(({ text }) => text),
  ).toEqual(['Timeline from the couple or planner', 'Family group list']);
  write('tpl-1', 'Prepped', ['Call sheet sent', 'Call sheet sent!']);
  expect(templateFor('tpl-1').Prepped).toEqual([
    { text: 'Call sheet sent', action: 'callsheet' },
    { text: 'Call sheet sent!', action: undefined },
  ]);
});

test('lines with the same slug or an empty slug get a hash suffix', () => {
  booking();
  write('other', 'In post', ['Grade', 'Grade!', 'Grade!']);
  expect(ids('In post')).toEqual(['in-post:grade', 'in-post:grade~h6tcj3', 'in-post:grade~h6tcj3']);
  write('other', 'Shot', ['🎬']);
  expect(ids('Shot')).toEqual(['shot:~1b9e3pn']);
});

test('a legacy tick without a hash suffix counts for both lines until one is changed', () => {
  write('other', 'In post', ['Grade', 'Grade!']);
  booking({ checks: { 'in-post:grade': 5 } });
  expect(done('In post')).toEqual(['Grade', 'Grade!']);
  setCheck(stored(), 'in-post:grade~h6tcj3', false);
  expect(done('In post')).toEqual(['Grade']);
  expect(stored()).toMatchObject({ ticksOwn: 1, checks: { 'in-post:grade': 5 } });
  setChecks(stored(), ['in-post:grade', 'in-post:grade~h6tcj3'], true);
  setCheck(stored(), 'in-post:grade', false);
  expect(done('In post')).toEqual(['Grade!']);
});

test('a custom line comes last and has its own tick', () => {
  booking();
  addCustomItem(stored(), 'Archived', 'Drives cleared for reuse');
  const own = itemsFor(stored(), 'Archived').at(-1)!;
  expect(own).toMatchObject({ text: 'Drives cleared for reuse', custom: true, done: false });
  setCheck(stored(), own.id, true);
  expect(progress(stored(), 'Archived')).toEqual({ done: 1, total: 4 });
  removeCustomItem(stored(), own.id);
  expect(stored()).toMatchObject({ extraChecks: [], checks: {} });
  expect(progress(stored(), 'Archived')).toEqual({ done: 0, total: 3 });
});

test('a project is complete once every stage with lines is, unless it has none or is cancelled', () => {
  const nothing = Object.fromEntries(STAGES.map(stage => [stage, []]));
  booking();
  update(copy => (copy.templates.other = nothing));
  expect(allComplete(stored())).toBe(false);
  update(copy => (copy.templates.other = { ...nothing, Shot: ['Filmed'] }));
  expect(allComplete(stored())).toBe(false);
  setCheck(stored(), 'shot:filmed', true);
  expect(allComplete(stored())).toBe(true);
  expect(allComplete({ ...stored(), status: 'Cancelled' })).toBe(false);
});

test('setting a stage resets the archive offer, and does nothing on a deleted booking', () => {
  const opened = booking({ archiveAsked: 7 });
  expect(setStage(opened, 'Shot')).toBe(true);
  expect(stored()).toMatchObject({ status: 'Shot' });
  expect(stored()).not.toHaveProperty('archiveAsked');
  replace(blank());
  expect(setStage(opened, 'Quoted')).toBe(false);
  expect(setCheck(opened, 'shot:hours-logged', true)).toBe(false);
  expect(db.bookings).toEqual([]);
});
