/** Shows one section at a time, and re-renders it after data changes while keeping the focus and typed text. */
import { h } from '../core/base/element';
import { OPEN_TAB } from '../core/keys';
import { subscribe, type Reason } from '../core/store/database';
import { lsGet, lsSet } from '../core/store/device';
import '../core/ui/hooks';
import { button, empty } from '../core/ui/components';
import { notLoaded, fetchOnce } from '../core/ui/load';
import { busy } from '../core/ui/messages';
import { onNewDay } from '../core/ui/new-day';
import { leavingPage } from '../core/ui/pages';
import { redrawKeeping } from '../core/ui/redraw';
import type { Section } from '../core/ui/section';
import { calmRedraws } from '../core/ui/calm-redraws';
import { createRolodex } from './drum';
import { hideBarOnScroll } from './section-bar';
import type { SectionEntry } from './sections';
import { noteArrival, startTrail } from './trail';

interface HostOptions {
  /** The element that holds the open section. */
  page: HTMLElement;
  /** The section bar, which gets the drum. */
  bar: HTMLElement;
  sections: SectionEntry[];
  /** Called on every store notification, whatever its reason. */
  onNotice: () => void;
}

export function startHost({ page, bar, sections, onNotice }: HostOptions): void {
  const entries = sections.map(entry => ({ ...entry, get: fetchOnce(async () => entry.load()) }));
  let current = -1;
  let onScreen: Section | null = null;
  /** Whether the section on screen was rendered without an error. */
  let rendered = false;
  let cleanup: (() => void) | null = null;
  let showing: Promise<void> = Promise.resolve();
  let token = 0;
  let loading = false;
  /** Whether the last requested section failed to load, so that selecting it again retries. */
  let failed = false;

  // ---- Showing a section ----

  const endSection = (): void => {
    const end = cleanup;
    cleanup = null;
    try {
      end?.();
    } catch (failure) {
      // A failing cleanup must not keep the next section from being shown.
      reportError(failure);
    }
  };
  const draw = (section: Section, card: HTMLElement): void => void (cleanup = section.render(card) ?? null);

  async function load(place: number, dir: number, byUser: boolean, mine: number): Promise<void> {
    try {
      const entry = entries[place];
      const section = entry && (await busy(`Opening ${entry.label}…`, entry.get()));
      if (mine !== token || !section) return;
      loading = false;
      // The user has turned back before another section had loaded.
      if (section === onScreen && rendered) return queueRedraw();
      if (onScreen) leavingPage.emit();
      endSection();
      const card = h('section', {
        class: dir ? 'page-card fade-in' : 'page-card',
        'aria-label': section.label,
        'data-section': section.id,
      });
      const pressed = page.contains(document.activeElement);
      page.replaceChildren(card);
      onScreen = section;
      rendered = false;
      draw(section, card);
      rendered = true;
      // The focused control was removed with the previous section.
      if (pressed && !page.contains(document.activeElement)) page.focus({ preventScroll: true });
      // If the previous section was scrolled down, start this one at its top.
      if (dir && page.getBoundingClientRect().top < bar.offsetHeight)
        page.scrollIntoView({ behavior: 'instant' });
      // Like a tab bar, the drum returns to the place where its section was left.
      if (byUser) noteArrival('turned');
    } catch (failure) {
      console.error(failure);
      if (mine !== token) return;
      failed = true;
      // If the app's first section couldn't be loaded, no other one is on screen.
      if (!onScreen)
        page.replaceChildren(
          empty(
            'This page could not be loaded.',
            button('Try again', () => retry()),
          ),
        );
      notLoaded('that section');
      // The current section stays, and must catch up with changes made during the load.
      if (loading) queueRedraw();
      loading = false;
    }
  }

  function show(place: number, dir: number, byUser = false): Promise<void> {
    current = place;
    loading = true;
    failed = false;
    lsSet(OPEN_TAB, String(place));
    showing = load(place, dir, byUser, ++token);
    return showing;
  }

  const retry = (): void => {
    if (failed) void show(current, 1);
  };

  // ---- Drawing again ----

  let asStored = false;
  /** The callers of `huvoRedrawn` that wait for the pending redraw. Null while none is pending. */
  let waiting: (() => void)[] | null = null;
  const queueRedraw = (): void => {
    waiting ??= [];
    redrawCalmly();
  };
  const redrawCalmly = calmRedraws(() => {
    // They continue in a microtask, after this function has rendered.
    for (const resolve of waiting ?? []) resolve();
    waiting = null;
    const typed = !asStored;
    asStored = false;
    const card = page.querySelector<HTMLElement>(':scope > .page-card');
    const section = onScreen;
    if (loading || !section || section.static || !card) return;
    const { scrollY } = window;
    redrawKeeping(
      card,
      () => {
        endSection();
        if (!section.replaces) card.replaceChildren();
        draw(section, card);
        window.scrollTo({ top: scrollY, behavior: 'instant' });
      },
      { typed },
    );
  });

  subscribe((reason: Reason) => {
    onNotice();
    // Only Settings displays the full sync status.
    if (reason === 'status' && onScreen?.id !== 'settings') return;
    if (reason === 'stored') asStored = true;
    queueRedraw();
  });

  onNewDay(queueRedraw);

  // ---- Turning to another one ----

  const showNav = hideBarOnScroll(bar);
  const last = sections.length - 1;
  const stored = Number.parseInt(lsGet(OPEN_TAB) ?? '', 10) || 0;
  const start = Math.min(last, Math.max(0, stored));
  /** False while the app itself turns the drum, in order to open something in another section. */
  let byUser = true;
  const drum = createRolodex(bar, sections, {
    start,
    onSelect: (place, dir) => {
      showNav();
      void show(place, dir, byUser);
    },
  });
  // The drum ignores a tap on its front card, so retry a failed load here.
  bar.addEventListener('click', event => {
    if (event.target instanceof Element && event.target.closest('[role=tab]')) retry();
  });
  void show(start, 0);
  startTrail(page, () => {
    const { id = 'bookings', page: state } = onScreen ?? {};
    const { key, ...its } = state?.() ?? { key: '', exists: () => true, open: () => {} };
    return { section: id, key: `${id} ${key}`, ...its };
  });

  window.huvoShowNav = showNav;
  window.huvoRedrawn = () => new Promise(resolve => (waiting ? waiting.push(resolve) : resolve()));
  window.huvoPage = () => sections[current]?.id;
  window.huvoGo = target => {
    byUser = false;
    drum.go(
      typeof target === 'number'
        ? target
        : Math.max(
            0,
            sections.findIndex(({ id }) => id === target),
          ),
    );
    byUser = true;
    retry();
    return showing;
  };
  leavingPage.on(() => {
    // The user goes on in the section on screen, after another one couldn't be loaded.
    if (failed && onScreen) void window.huvoGo?.(onScreen.id);
  });
}
