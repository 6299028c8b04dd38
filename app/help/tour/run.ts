/**
 * Runs a walkthrough. It dims the window, lights one element at a time, and explains it on a card. One walkthrough runs at
 * a time, and the page behind it is inert.
 */
import { h, type Child } from '../../core/base/element';
import { button } from '../../core/ui/components';
import { covered, settleApp, uncovered, underCover, whenUncovered } from '../../core/ui/cover';
import '../../core/ui/hooks';
import { oneAtATime } from '../../core/ui/load';
import { marksInText } from '../../core/ui/marks';
import { keepToastsClear } from '../../core/ui/messages';
import { innerLevels, innerLevelsChanged } from '../../core/ui/pages';
import { keepTabInside, rememberFocus } from '../../core/ui/sheet';
import { guardDoubleTap } from '../../core/ui/tap-guard';
import { findTarget, placeCard, removeExtraRoom, scrollToTarget } from './place';
import { markTourSeen } from './seen';
import type { TourStep } from './step';
import './tour.css';
import { waitForElement } from './wait';

interface TourOptions {
  /** Whether this is the set-up walkthrough, which counts as seen once it ends. */
  remember?: boolean;
  /** The index of the first card. */
  from?: number;
  /** Makes further controls for a card, which stand beside Skip. */
  footer?: (index: number, stop: () => void) => Child;
  /** The element in which the cards look for their targets. By default, the whole page. */
  root?: () => Element | null | undefined;
}

interface Run {
  /** Puts the walkthrough right after a lock screen. */
  again(): void;
}

let active: Run | null = null;

/**
 * Puts a running walkthrough right after a lock screen, which closes the menu and the search and can take the focus out of
 * the card.
 */
const refreshTour = (): void => active?.again();

function closePanels(): void {
  window.huvoMenu?.close();
  window.huvoSearch?.close();
}

/** Closes the menu or the search if a card showed it, and leaves alone one that the user opened. */
function closeShownPanels(): void {
  if (document.querySelector('#menuBack.shown')) window.huvoMenu?.close();
  if (document.querySelector('#searchBack.shown')) window.huvoSearch?.close();
}

const isTyped = (element: Element | null): boolean => !!element?.matches('input, select, textarea');

const focusIsNowhere = (): boolean => (document.activeElement ?? document.body) === document.body;

/** Whether the step prepares the page first, so that its target may not be there yet. */
const prepares = ({ go, menu, search, before }: TourStep): boolean => !!(go ?? menu ?? search ?? before);

/** Whether the step leaves a page or sheet open that the cards after it explain too. Panels close after their card. */
const opensPage = ({ go, menu, search, before }: TourStep): boolean => !menu && !search && !!(go ?? before);

/**
 * Starts a walkthrough, unless one is running.
 * @returns the function that ends it
 */
export function runTour(
  steps: readonly TourStep[],
  { remember = false, from = 0, footer, root }: TourOptions = {},
): (() => void) | undefined {
  if (active) return undefined;
  const light = h('div', { class: 'tour-light', 'aria-hidden': true });
  const card = h('div', {
    class: 'tour-card',
    role: 'dialog',
    'aria-modal': true,
    'aria-labelledby': 'tourTitle',
    hidden: true,
  });
  const layer = underCover(h('div', { class: 'tour' }, light, card));
  // A press beside the card must not take the focus out of it.
  layer.addEventListener('mousedown', event => event.target === layer && event.preventDefault());

  /** The index of the card on screen, or -1 before the first one. */
  let at = -1;
  let target: Element | null = null;
  let isLast = false;
  let behind = 0;
  const shown = new Set<number>();

  const find = (step: TourStep): Element | null => findTarget(step, root?.() ?? document);

  // ---- Preparing the page ----

  /** Waits for some work, whose failure doesn't matter. Returns false if the walkthrough was ended meanwhile. */
  async function finish(work: () => unknown): Promise<boolean> {
    try {
      await work();
    } catch (failure) {
      console.warn('tour:', failure);
    }
    return active === run;
  }

  async function showPanels({ menu, search }: TourStep): Promise<void> {
    if (!menu) window.huvoMenu?.close();
    if (!search) window.huvoSearch?.close();
    if (menu) await window.huvoMenu?.open({ show: true });
    if (search) await window.huvoSearch?.open({ show: true, query: '' });
    // The walkthrough may have ended while the panel was loading.
    if (!active) closeShownPanels();
  }

  /**
   * Returns the step whose preparation a card needs when the user goes back to it. A card that only explains more of
   * the same page prepares nothing itself, and a later card may have left that page.
   */
  const preparerOf = (step: TourStep, index: number): TourStep =>
    (!prepares(step) && steps.slice(0, index).findLast(opensPage)) || step;

  /** Returns false if the walkthrough was ended meanwhile. */
  async function prepare(step: TourStep): Promise<boolean> {
    const { go, before } = step;
    do {
      // A lock screen closes the panels, and a locked app stores no changes.
      if (!(await finish(whenUncovered))) return false;
      if (go && !(await finish(() => window.huvoGo?.(go)))) return false;
      if (!(await finish(() => showPanels(step)))) return false;
      if (before && !(await finish(before))) return false;
    } while (covered());
    return true;
  }

  // ---- Showing a card ----

  /** Shows the next card from `index` on whose target is on screen, in the direction of travel. */
  async function show(index: number, by: 1 | -1): Promise<void> {
    let prepared = false;
    for (let next = index; ; next += by) {
      const step = steps[next];
      if (!step) {
        if (by > 0) stop();
        // No earlier card shows. What they prepared may have led away from the current one.
        else if (prepared) await show(at, 1);
        return;
      }
      const preparer = next > at ? step : preparerOf(step, next);
      prepared ||= prepares(preparer);
      if (!(await prepare(preparer))) return;
      const found = step.target
        ? await waitForElement(() => find(step), {
            patience: prepares(preparer) ? undefined : 0,
            cancelled: () => active !== run,
          })
        : null;
      if (active !== run) return;
      if (step.target && !found) continue;
      target = found;
      at = next;
      fill(step);
      return;
    }
  }

  /** Lists the cards that have been shown or will be, as far as can be told now. */
  const counted = (): number[] =>
    steps.flatMap((step, index) => {
      const shows =
        index < at ? shown.has(index) : index === at || !step.target || prepares(step) || !!find(step);
      return shows ? [index] : [];
    });

  function fill(step: TourStep): void {
    const all = counted();
    const place = all.indexOf(at) + 1;
    isLast = place === all.length;
    // A walkthrough that was resumed can go back to cards that weren't shown again.
    behind = place - 1 || (from && at ? 1 : 0);
    shown.add(at);
    const index = at;
    /** A card's form may finish some work after the user has moved on. */
    const ifStill = (by: 0 | 1): void => void (at === index && turn(by));
    const next = h(
      'button',
      { type: 'submit', class: 'btn primary', 'aria-describedby': 'tourTitle tourText' },
      isLast ? 'Done' : 'Next',
    );
    const form = h(
      'form',
      {
        noValidate: true,
        onsubmit: event => {
          event.preventDefault();
          void turn(1);
        },
      },
      h(
        'div',
        { class: 'tour-head' },
        h('span', { class: 'tour-count' }, `${place} / ${all.length}`),
        h('h2', { id: 'tourTitle' }, step.title),
      ),
      h('p', { id: 'tourText', class: 'tour-text' }, marksInText(step.text)),
      step.body?.({ refresh: () => ifStill(0), next: () => ifStill(1), stop, index }),
      guardDoubleTap(
        h(
          'div',
          { class: 'tour-foot' },
          button('Skip', stop, 'ghost'),
          footer?.(at, stop),
          h('span', { class: 'tour-ways' }, place > 1 && button('Back', () => turn(-1)), next),
        ),
      ),
    );
    card.hidden = false;
    card.replaceChildren(form);
    card.scrollTop = 0;
    // A new element starts the pulse again.
    light.replaceChildren(...(target ? [h('i')] : []));
    removeExtraRoom();
    if (target) scrollToTarget(target, card);
    follow();
    focusCard();
    innerLevelsChanged.emit();
  }

  function focusCard(): void {
    const boxes = card.querySelectorAll<HTMLElement>('input, select, textarea');
    const box = [...boxes].find(one => !one.matches(':disabled') && one.getClientRects().length);
    if (box) box.focus();
    else card.querySelector<HTMLElement>('[type=submit]')?.focus({ preventScroll: true });
  }

  // ---- Keeping it in place ----

  let frame = 0;

  /**
   * Keeps the card beside its target while pages scroll, panels slide in and late content moves things. A target that was
   * rendered again is looked up again.
   */
  function follow(): void {
    cancelAnimationFrame(frame);
    const step = steps[at];
    if (target && !target.isConnected && step) target = find(step);
    placeCard(card, light, target);
    keepToastsClear();
    frame = requestAnimationFrame(follow);
  }

  // ---- Moving on ----

  /** Calls during a move are ignored, so that a double tap moves by one card. */
  const move = oneAtATime(async (work: () => Promise<void>) => {
    card.ariaBusy = 'true';
    await work();
    card.ariaBusy = null;
  });

  const forward = async (): Promise<void> => {
    let stays = false;
    const saved = await finish(async () => (stays = (await steps[at]?.onNext?.()) === false));
    if (!saved || stays) return;
    if (isLast) stop();
    else await show(at + 1, 1);
  };

  /** Moves by one card, or shows the same one again for 0. */
  const turn = (by: 1 | 0 | -1): Promise<void> => move(by === 1 ? forward : () => show(at + by, by || 1));

  function onKey(event: KeyboardEvent): void {
    if (layer.inert || event.isComposing || event.altKey || event.ctrlKey || event.metaKey) return;
    const { key } = event;
    const actions: Record<string, (() => unknown) | undefined> = { Escape: stop };
    if (key === 'Tab') keepTabInside(card, event);
    else {
      if (!isTyped(document.activeElement))
        Object.assign(actions, { ArrowRight: () => turn(1), ArrowLeft: () => turn(-1) });
      const act = actions[key];
      // A key held down must not run through the cards.
      if (event.repeat && (act ?? key === 'Enter')) return event.preventDefault();
      if (!act) return;
      event.preventDefault();
      void act();
    }
    event.stopPropagation();
  }

  const run: Run = {
    again() {
      const { menu, search } = steps[at] ?? {};
      if (menu || search) void turn(0);
      else if (focusIsNowhere() && !layer.inert) focusCard();
    },
  };

  function stop(): void {
    if (active !== run) return;
    active = null;
    cancelAnimationFrame(frame);
    layer.remove();
    keepToastsClear();
    removeExtraRoom();
    closePanels();
    settleApp();
    window.removeEventListener('keydown', onKey, true);
    stopWatching();
    if (remember) markTourSeen();
    if (covered() || !focusIsNowhere()) return;
    restoreFocus();
    // A card may have opened a sheet.
    const now = document.querySelector<HTMLElement>('.sheet:not([inert])') ?? document.getElementById('page');
    if (focusIsNowhere()) now?.focus({ preventScroll: true });
  }

  active = run;
  closePanels();
  window.huvoShowNav?.();
  const restoreFocus = rememberFocus();
  innerLevels.set(layer, { count: () => behind, back: () => turn(-1) });
  document.body.append(layer);
  settleApp();
  window.addEventListener('keydown', onKey, true);
  const stopWatching = uncovered.on(refreshTour);
  void move(() => show(from, 1));
  return stop;
}
