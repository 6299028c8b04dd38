/** Entry point to the booking page. It loads lazily, together with what other folders add to it. */
import { lazyView } from '../lazy-view';
import { summaryActions, tools, workBlocks } from '../slots';

export const bookingView = lazyView({
  name: 'booking',
  back: { label: 'Back', view: 'day' },
  async load() {
    const [{ detail }] = await Promise.all([
      import('./page'),
      summaryActions.load(),
      tools.load(),
      workBlocks.load(),
    ]);
    return detail;
  },
});
