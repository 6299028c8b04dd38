/** Entry points to the stripboard, which loads lazily. */
import { fetchOnce } from '../../core/ui/load';
import { lazyView } from '../lazy-view';

export const loadStripboard = fetchOnce(() => import('./stripboard'));

export const stripsView = lazyView({
  name: 'stripboard',
  className: 'sb-page',
  load: async () => (await loadStripboard()).stripboardPage,
});
