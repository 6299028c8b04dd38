/** Entry points to the stripboard, which loads lazily. */
import { once } from '../../core/ui/load';
import { lazyView } from '../lazy-view';

export const loadStripboard = once(() => import('./stripboard'));

export const stripsView = lazyView({
  name: 'stripboard',
  className: 'sb-page',
  load: async () => (await loadStripboard()).stripboardPage,
});
