/** Opens what a search found where it lives, and points at it among its neighbours. */
import { viewState, openBooking, type View } from '../../bookings/navigation';
import { typeLabel } from '../../bookings/workflow/job-types';
import { typedLines } from '../../core/base/text';
import { byId, redraw } from '../../core/store/database';
import '../../core/ui/hooks';
import { onUse } from '../../core/ui/load';
import { afterPaint } from '../../core/ui/redraw';
import type { SectionId } from '../../core/ui/section';
import { openSettingsSection, templateCard, type SettingsTitle } from '../../core/ui/settings-section';
import { showAll as showAllCrew } from '../../resources/crew/navigation';
import { showAll as showAllGear } from '../../resources/gear/navigation';
import { openVenue } from '../../resources/venues/navigation';
import type { EntryKind, LineSpot, RecordSpot } from './entry';
import './found.css';

/**
 * True if the thing was opened, or the name of what was opened in its place. False if the thing no longer exists. Null
 * if a part of the app could not be loaded, which the user has then been told.
 */
export type OpenOutcome = boolean | string | null;

type Opener = (id: string, at?: RecordSpot) => Promise<OpenOutcome>;

const OUTLINED_MS = 2600;
/** How long a view may take to load before its strip or block is no longer pointed at. */
const LOADING_MS = 2000;

const paraOf = (at: RecordSpot | undefined): LineSpot => (typeof at === 'object' ? at : {});

const page = (): HTMLElement | null => document.getElementById('page');

/** Closes the search, and opens a record. */
export async function reach(kind: EntryKind, id: string, at?: RecordSpot): Promise<OpenOutcome> {
  window.huvoSearch?.close();
  try {
    return await OPEN[kind](id, at);
  } catch (failure) {
    console.error(failure);
    return false;
  }
}

// ---- Getting there ----

const nextTask = (): Promise<void> => new Promise(resolve => setTimeout(resolve));

/** Opens a section. Returns false if it could not be loaded, which the user has then been told. */
async function land(section: SectionId): Promise<boolean> {
  await window.huvoGo?.(section);
  return page()?.querySelector<HTMLElement>(':scope > .page-card')?.dataset.section === section;
}

/** Moves the focus to the page that was opened. */
const focusPage = (): void => page()?.focus({ preventScroll: true });

function atTop(): true {
  window.scrollTo({ top: 0, behavior: 'instant' });
  focusPage();
  return true;
}

// ---- Pointing at one element ----

let outlined: Element | null = null;
let outlineTimer = 0;

function outline(element: Element): void {
  clearTimeout(outlineTimer);
  outlined?.classList.remove('found');
  outlined = element;
  element.classList.add('found');
  outlineTimer = window.setTimeout(() => element.classList.remove('found'), OUTLINED_MS);
}

/** Unfolds an element, scrolls to it, outlines it and gives it the focus. Returns false if there is none. */
async function spot(
  element: Element | null | undefined,
  block: ScrollLogicalPosition = 'center',
): Promise<boolean> {
  if (!(element instanceof HTMLElement)) return false;
  for (let fold = element.closest('details'); fold; fold = fold.parentElement?.closest('details') ?? null)
    fold.open = true;
  outline(element);
  if (element.tabIndex < 0) element.tabIndex = -1;
  element.focus({ preventScroll: true });
  await scrollTo(element, block);
  return true;
}

/** Long lists only estimate the height of what is off screen, so scroll again once the element has been laid out. */
async function scrollTo(element: Element, block: ScrollLogicalPosition): Promise<void> {
  for (let tries = 0, top = NaN; tries < 4; tries++) {
    window.huvoShowNav?.(true);
    element.scrollIntoView({ block, behavior: 'instant' });
    const now = element.getBoundingClientRect().top;
    if (Math.abs(now - top) < 1) return;
    top = now;
    await afterPaint();
  }
}

/** Finds a record's card on the open page. Ids are compared, because any text can be an id. */
const cardOf = (id: string, root: ParentNode | null = page()): HTMLElement | undefined =>
  [...(root?.querySelectorAll<HTMLElement>('[data-id]') ?? [])].find(({ dataset }) => dataset.id === id);

/**
 * Opens a section that lists records, and shows one record's card.
 * @param showAll clears the list's filters, so that the card is rendered
 */
const cardIn =
  (section: SectionId, showAll?: () => void): Opener =>
  async id => {
    const wasOpen = window.huvoPage?.() === section;
    showAll?.();
    if (!(await land(section))) return null;
    if (wasOpen) {
      redraw();
      await window.huvoRedrawn?.();
    }
    await nextTask();
    return spot(cardOf(id));
  };

const serviceLog = onUse('the service log', () => import('../../resources/gear/service-log'));

const openItem: Opener = async (id, at) => {
  const shown = await cardIn('gear', () => showAllGear('items'))(id);
  const item = byId('gear', id);
  if (shown !== true || at !== 'service' || !item) return shown;
  const log = await serviceLog();
  log?.serviceSheet(item);
  return log ? true : null;
};

const openVenuePage: Opener = async id => {
  if (!byId('venues', id)) return false;
  if (!(await land('venues'))) return null;
  await openVenue(id);
  return atTop();
};

// ---- Bookings ----

/** Waits for an element of a view that may still be loading. */
async function whenDrawn(find: () => Element | null | undefined): Promise<Element | null> {
  for (const end = Date.now() + LOADING_MS; ;) {
    const found = find();
    if (found || Date.now() > end) return found ?? null;
    await new Promise(resolve => setTimeout(resolve, 40));
  }
}

const ofBooking =
  (patch: { view?: View; kind?: 'quote' | 'invoice' } = {}): Opener =>
  async (id, at) => {
    if (!(await land('bookings'))) return null;
    if (!openBooking(id, patch)) return false;
    focusPage();
    if (typeof at !== 'string') return true;
    const isOpen = (): boolean => viewState.id === id && viewState.view === (patch.view ?? 'booking');
    const board = patch.view === 'strips';
    const found = await whenDrawn(() =>
      board ? cardOf(at, document.querySelector('#page .sb-page')) : document.getElementById(at),
    );
    if (isOpen()) await spot(found, board ? 'center' : 'start');
    return true;
  };

// ---- TC Notes ----

const logs = onUse('that section', () => import('../../tcnotes/open'));

const openLogAt: Opener = async (id, at) => {
  const tcnotes = await logs();
  if (!tcnotes || !(await land('tcnotes'))) return null;
  const { note, para } = paraOf(at);
  if (!(await tcnotes.openLog(id, para ? 'script' : 'notes'))) return false;
  await nextTask();
  focusPage();
  if (note) await spot(cardOf(note));
  const line = para && document.getElementById(`sc-${para}`);
  if (line) {
    await scrollTo(line, 'center');
    tcnotes.flashScriptLine(para);
  }
  return true;
};

// ---- Settings ----

const openSettings = async (title: SettingsTitle): Promise<OpenOutcome> =>
  (await land('settings')) ? openSettingsSection(title) : null;

const openTemplate: Opener = async id => {
  const title = 'Project templates';
  const opened = await openSettings(title);
  return opened && ((await spot(templateCard(id))) || title);
};

const openChecklist: Opener = async (_, at) => {
  const opened = await openSettings('Workflow templates');
  if (opened) {
    const box = checklistBox(paraOf(at));
    await spot(box?.closest('.field') ?? box);
  }
  return opened;
};

/** Finds the box of a job type's stage by its accessible name. The line tells apart types with the same name. */
function checklistBox({ type, stage, line = '' }: LineSpot): HTMLTextAreaElement | undefined {
  const name = `${typeLabel(type)}: ${stage} checklist`;
  const ofTemplate = ` ${typeLabel(type)} (yours): ${stage} checklist`;
  const boxes = page()?.querySelectorAll<HTMLTextAreaElement>('[data-s="Workflow templates"] textarea') ?? [];
  return [...boxes].find(({ ariaLabel, value }) => {
    const isNamed = ariaLabel === name || ariaLabel?.endsWith(ofTemplate);
    return isNamed && typedLines(value).includes(line);
  });
}

const prices = onUse('the price list', () => import('../../paperwork/prices/editor'));

const openPrices: Opener = async (_, at) => {
  const editor = await prices();
  if (!editor) return null;
  editor.openPriceList();
  const { line } = paraOf(at);
  if (line) await spot(cardOf(line, document.querySelector('.sheet .price-list')));
  return true;
};

const OPEN: Record<EntryKind, Opener> = {
  booking: ofBooking(),
  quote: ofBooking({ view: 'money', kind: 'quote' }),
  invoice: ofBooking({ view: 'money', kind: 'invoice' }),
  callsheet: ofBooking({ view: 'callsheet' }),
  strips: ofBooking({ view: 'strips' }),
  crew: cardIn('crew', showAllCrew),
  gear: openItem,
  kit: cardIn('gear', () => showAllGear('kits')),
  venue: openVenuePage,
  policy: cardIn('insurance'),
  log: openLogAt,
  me: async () => ((await land('me')) ? atTop() : null),
  template: openTemplate,
  checklists: openChecklist,
  billing: () => openSettings('Quotes & invoices'),
  pricelist: openPrices,
};
