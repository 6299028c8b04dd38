/** A full-page view of one booking whose code is fetched on first use. */
import { h } from '../core/base/element';
import { reason } from '../core/base/text';
import { current } from '../core/store/queries';
import { backBtn, button } from '../core/ui/components';
import { couldNotLoad, fetchOnce } from '../core/ui/load';
import { redrawKeeping } from '../core/ui/redraw';
import type { View } from './navigation';
import type { RenderView } from './slots';

interface LazyViewOptions {
  /** Names the view in "Opening the …" and "The … could not be loaded". */
  name: string;
  /** The class of the placeholder shown while the view loads. */
  className?: string;
  /** The placeholder's back button. It leads to the booking's page by default. */
  back?: { label: string; view: View };
  load: () => Promise<RenderView>;
}

interface LazyView {
  /** Renders a placeholder until the view has loaded, and the view itself synchronously from then on. */
  render: RenderView;
  preload: () => Promise<unknown>;
}

export function lazyView({
  name,
  className = '',
  back = { label: 'Booking', view: 'booking' },
  load,
}: LazyViewOptions): LazyView {
  let loaded: RenderView | undefined;
  const preload = fetchOnce(async () => (loaded = await load()));

  const render: RenderView = (booking, go) => {
    if (loaded) return loaded(booking, go);
    const status = h('p', { class: 'muted', role: 'status' }, `Opening the ${name}…`);
    const placeholder = h(
      'div',
      { class: `${className} view`.trim(), 'data-loading': true },
      h(
        'div',
        { class: 'page-head' },
        backBtn(back.label, () => go({ view: back.view, id: booking.id })),
      ),
      status,
    );
    const show = (renderView: RenderView): void => {
      const parent = placeholder.parentElement;
      if (!parent) return;
      const view = renderView(current(booking), go);
      for (const link of view.querySelectorAll('.back-btn')) link.classList.add('shine');
      const hadFocus = placeholder.contains(document.activeElement);
      redrawKeeping(parent, () => placeholder.replaceWith(view));
      if (hadFocus) view.querySelector<HTMLElement>('.back-btn')?.focus({ preventScroll: true });
    };
    const fail = (error: unknown): void => {
      delete placeholder.dataset.loading;
      status.replaceWith(
        h(
          'p',
          { class: 'warn', role: 'alert' },
          couldNotLoad(
            `the ${name}`,
            `The ${name} could not be loaded. Check the connection and try again. ${reason(error)}`,
          ),
        ),
        button('Try again', () => go({})),
      );
    };
    preload().then(show, fail);
    return placeholder;
  };
  return { render, preload };
}
