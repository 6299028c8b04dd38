/** Every card of every tutorial lights what it points at. The walkthrough skips a card that doesn't, so nobody would notice. */
import type { Page } from 'playwright';
import { expect, test } from 'vitest';
import { todayISO } from '../app/core/base/dates';
import { TUTORIALS } from '../app/help/tutorials/catalogue';
import type { TutorialKey } from '../app/help/tutorials/tutorial';
import type { TourStep } from '../app/help/tour/step';
import { device, goTo, openApp, PHONE } from './app';
import { forecastMildDay } from './forecast';
import { linkDevices } from './link-devices';
import { sampleData } from './sample';
import { turnCards } from './turn-cards';

/** The sample data, with everything in it that only some pages have. */
function fullData(): ReturnType<typeof sampleData> {
  const { bookings, gear, venues, logs, ...sample } = sampleData();
  const film = bookings.find(({ title }) => title === 'Bakehouse brand film')!;
  const [log] = logs;
  return {
    ...sample,
    bookings: [
      { ...film, quote: { number: 'Q-1', lines: [{ id: 'line', desc: 'Shoot day', qty: 1, price: 600 }] } },
    ],
    // Worth more than it is insured for, and due for a service.
    gear: gear.map(item => ({ ...item, value: 9000, purchased: '2020-01-01', serviceEvery: 12 })),
    // A longer list of venues can be searched.
    venues: [...venues, ...['A', 'B', 'C'].map(id => ({ id, name: `Studio ${id}` }))],
    // The course uses the practice log. In record run, it has every control.
    logs: [
      { ...log!, practice: true },
      { ...log!, id: 'other' },
    ],
    shifts: [{ id: 'running', bookingId: film.id, date: todayISO(), start: Date.now(), breaks: [] }],
  };
}

const settingsTitles = (page: Page): Promise<(string | null)[]> =>
  page.locator('#page details[data-s]').evaluateAll(folds => folds.map(fold => fold.getAttribute('data-s')));

const press = (page: Page, name: string | RegExp): Promise<void> =>
  page.getByRole('button', { name }).first().click();

test.each([
  ['held upright', PHONE, 'normal'],
  ['on its side, with large text', { width: PHONE.height, height: PHONE.width }, 'xlarge'],
])('on a phone %s, every card of every tutorial lights what it points at', async (_, viewport, text) => {
  const data = fullData();
  const context = await device({ viewport, data });
  await forecastMildDay(context, data.bookings[0]!.date);
  await context.addInitScript(prefs => localStorage.setItem('huvo-prefs', prefs), JSON.stringify({ text }));
  const page = await openApp(context);
  await page.evaluate(() => localStorage.setItem('huvo-loc', '{"lat":51.45,"lon":-2.59}'));

  const stepsOf = (key: TutorialKey): readonly TourStep[] => {
    const tutorial = TUTORIALS[key];
    return 'steps' in tutorial ? tutorial.steps : key === 'around' ? tutorial.dynamic() : [];
  };
  const keys = Object.keys(TUTORIALS) as TutorialKey[];
  const unseen = new Set(keys.flatMap(key => stepsOf(key).map(({ title }) => `${key}: ${title}`)));
  const misplaced: string[] = [];
  const turn = async (key: TutorialKey): Promise<void> => {
    const targets = Object.fromEntries(stepsOf(key).map(({ title, target }) => [title, target]));
    const cards = await page.evaluate(turnCards, targets);
    for (const { title, placed } of cards) {
      unseen.delete(`${key}: ${title}`);
      if (!placed) misplaced.push(`${key}: ${title}`);
    }
    if (key === 'settings') expect(cards.map(({ title }) => title)).toEqual(await settingsTitles(page));
  };
  const help = async (key: TutorialKey): Promise<void> => {
    await page.evaluate(() => window.huvoHelp?.());
    await turn(key);
  };

  const tab = (name: string): Promise<void> => page.getByRole('tab', { name }).click();
  /** Opens what a tutorial explains besides the page on which it starts. */
  const furtherPages: Partial<Record<TutorialKey, () => Promise<void>>> = {
    money: () => tab('Invoice'),
    venues: () => press(page, /^Oakum Street/),
    field: () => tab('Range'),
    // The tutorial has to open a closed group.
    settings: () => page.locator('summary', { hasText: 'General' }).click(),
  };
  for (const key of keys) {
    const { name, sheet, hidden } = TUTORIALS[key];
    if (sheet || hidden) continue;
    await page.evaluate(() => window.huvoHelp?.());
    await press(page, 'Other pages…');
    await page.getByRole('button', { name, exact: true }).click();
    await turn(key);
    if (!furtherPages[key]) continue;
    await furtherPages[key]();
    await help(key);
  }

  // By now TC Notes shows a log, not the list of logs.
  await goTo(page, 'tcnotes');
  const overSheet = async (key: TutorialKey, opener: string): Promise<void> => {
    await press(page, opener);
    await page.locator('.sheet').waitFor();
    await help(key);
    await press(page, 'Close');
  };
  await overSheet('tcsync', 'Re-sync');
  await overSheet('tcexport', 'Export');
  await overSheet('tclink', 'Link device');
  await tab('Script');
  await overSheet('tcimport', 'Replace');
  await tab('Prompter');
  await press(page, 'Open the prompter');
  await help('tcprompt');
  await press(page, 'Close the prompter');

  await linkDevices(page, await openApp(await device()));
  await page.bringToFront();
  await overSheet('tclink', '🔗');
  await press(page, /^🔗 Prompt on /);
  await help('tcremote');
  expect([...unseen]).toEqual([]);
  expect(misplaced).toEqual([
    // Nothing has been read yet, so its place is empty.
    'tcimport: What was found',
    // The arrow lets presses through to the script, so the script is found in its place.
    'tcprompt: The reading line',
  ]);
});
