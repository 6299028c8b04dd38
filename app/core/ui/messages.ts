/** Toasts, screen reader announcements and yes-or-no questions. */
import { h, type Child } from '../base/element';
import { wasErased } from '../store/database';
import { whileBlocked } from '../store/windows';
import { covered, whenUncovered } from './cover';

/** How long a toast stays. Reading takes about 55 ms a character, and the first 40 are read while it appears. */
const readingTime = (message: string): number => 2200 + 55 * Math.max(0, message.length - 40);

/** Shows a short status message. Pass `over` if an element is in full screen. */
export function toast(message: Child, over: HTMLElement = document.body): void {
  const note = h('div', { class: 'toast', role: 'status' }, message);
  over.append(note);
  keepToastsClear();
  const shown = readingTime(note.textContent);
  setTimeout(() => note.classList.add('out'), shown);
  setTimeout(() => note.remove(), shown + 500);
}

/** The space between stacked toasts, in px. */
const TOAST_GAP = 8;

/** The distance between the lowest toast and the foot of the window, and a little more, in px. */
const TOAST_FOOT = 40;

/**
 * Stacks the toasts above the frontmost sheet's foot, a bar or card that floats over the page's foot, or the card of a
 * walkthrough, newest lowest, so they don't hide its buttons or each other.
 */
export function keepToastsClear(): void {
  const toasts = [...document.querySelectorAll<HTMLElement>('.toast')];
  if (!toasts.length) return;
  const card = document.querySelector<HTMLElement>('.tour-card');
  const top = card ? topOfCard(card, toasts) : topOfFoot();
  let lift = 0;
  let below: HTMLElement | undefined;
  for (const note of toasts.reverse()) {
    if (below) lift += below.offsetHeight + TOAST_GAP;
    note.style.bottom = top === undefined ? '' : `calc(100% - ${top}px + var(--s3))`;
    note.style.translate = `0 ${-lift}px`;
    below = note;
  }
}

function topOfFoot(): number | undefined {
  const foot = document.querySelector<HTMLElement>('.sheet:not([inert]) .sheet-foot');
  const sheet = foot?.closest<HTMLElement>('.sheet');
  // Offsets ignore the transform of a sheet that is still sliding in.
  if (foot && sheet) return sheet.offsetTop + sheet.offsetHeight - foot.offsetHeight;
  const bar = [...document.querySelectorAll('.page-bar, .lost-text')].find(
    ({ clientHeight }) => clientHeight,
  );
  return bar?.getBoundingClientRect().top;
}

interface Area {
  top: number;
  bottom: number;
}

/** Returns the area that a walkthrough lights. Its style is up to date even while the light is still moving there. */
function litArea(): Area | undefined {
  const { top = '', height = '' } = document.querySelector<HTMLElement>('.tour-light')?.style ?? {};
  const start = Number.parseFloat(top);
  return Number.parseFloat(height) ? { top: start, bottom: start + Number.parseFloat(height) } : undefined;
}

/**
 * Returns where the toasts end. They hide neither the card nor what it points at. Where there is no room for that, they
 * cover the card's title, and leave its buttons free.
 */
function topOfCard(element: HTMLElement, toasts: HTMLElement[]): number | undefined {
  const stack = toasts.reduce((sum, note) => sum + note.offsetHeight + TOAST_GAP, TOAST_GAP);
  const card = { top: element.offsetTop, bottom: element.offsetTop + element.offsetHeight };
  const foot = element.querySelector<HTMLElement>('.tour-foot')?.offsetHeight ?? 0;
  const buttons = { top: card.bottom - foot, bottom: card.bottom };
  const lit = litArea();
  const isFree = (end: number, ...areas: (Area | undefined)[]): boolean =>
    end >= stack && areas.every(area => !area || end <= area.top || end - stack >= area.bottom);

  // Without a card, toasts keep a distance from the foot of the window.
  if (isFree(innerHeight - TOAST_FOOT, card, lit)) return undefined;
  const overTitle = card.top + stack;
  return (
    [card.top, lit?.top ?? 0].find(end => isFree(end, card, lit)) ??
    (isFree(overTitle, lit, buttons) ? overTitle : Math.max(card.top, stack))
  );
}

/** Shows a reminder after a delay in ms. It waits while the app is locked, because toasts render above the lock screen. */
export function remind(message: Child, delay: number): void {
  setTimeout(() => void whenUncovered().then(() => toast(message)), delay);
}

const region = (): HTMLElement => {
  const there = document.getElementById('sr-live');
  if (there) return there;
  const made = h('div', { id: 'sr-live', class: 'sr-only', role: 'status', 'aria-live': 'polite' });
  document.body.append(made);
  return made;
};

/** Announces a message to screen readers. The region is cleared first, so that a repeated message is read again. */
export function announce(message: string): void {
  const live = region();
  live.textContent = '';
  setTimeout(() => (live.textContent = message), 50);
}

/**
 * Asks a yes-or-no question. `confirm` blocks the page, so this catches up with other windows before it resolves:
 * otherwise the caller would edit a stale record and overwrite their work. Resolves to false if another window erased the
 * device meanwhile.
 */
export async function ask(question: string): Promise<boolean> {
  // Wait while the app is locked: a native dialog would appear over the lock screen, where anyone could answer it.
  if (covered()) await whenUncovered();
  const yes = await whileBlocked(() => confirm(question));
  return yes && !wasErased();
}

/** Shows a message while the work is pending, if it takes more than half a second. */
export async function busy<T>(message: string, work: Promise<T>): Promise<T> {
  let note: HTMLElement | undefined;
  const late = setTimeout(() => {
    note = h('div', { class: 'toast', role: 'status' }, message);
    document.body.append(note);
    keepToastsClear();
  }, 500);
  try {
    return await work;
  } finally {
    clearTimeout(late);
    note?.remove();
  }
}
