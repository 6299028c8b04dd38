/** The Prompter view of a log, which fetches the teleprompter when it is first shown. */
import { h } from '../core/base/element';
import { couldNotLoad, fetchOnce } from '../core/ui/load';
import type { TimecodeLog } from '../core/store/model';
import { prompter, type PrompterModule } from './slots';
import { redraw } from './state';

let loaded: PrompterModule | null = null;

export const loadPrompter = fetchOnce(async (): Promise<PrompterModule> => {
  const [load] = prompter.entries();
  if (!load) throw new Error('There is no teleprompter');
  return (loaded = await load());
});

export function prompterPane(log: TimecodeLog): HTMLElement {
  if (loaded) return loaded.prompterPane(log);
  const pane = h(
    'p',
    { class: 'muted pr-pane', role: 'status', 'data-loading': true },
    'Opening the prompter…',
  );
  loadPrompter().then(redraw, () =>
    pane.replaceWith(
      h(
        'p',
        { class: 'warn pr-pane' },
        couldNotLoad(
          'the prompter',
          'The prompter could not be loaded. Check the connection, then open this tab again.',
        ),
      ),
    ),
  );
  return pane;
}
