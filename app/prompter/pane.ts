/** The Prompter view of a log: where to show the script, this screen's settings, and the takes. */
import { h, nodes, type Child } from '../core/base/element';
import { by, count, joinWithDots } from '../core/base/text';
import { byId } from '../core/store/database';
import type { LogNote, TimecodeLog } from '../core/store/model';
import { block } from '../core/ui/block';
import { button, empty, nameFor } from '../core/ui/components';
import { facts } from '../core/ui/facts';
import { guardDoubleTap } from '../core/ui/tap-guard';
import { link } from '../tcnotes/link/connection';
import { importScript } from '../tcnotes/script/open';
import { rateTake, stampText } from '../tcnotes/logs';
import { focusOf } from './log';
import { openPrompter, prompterOpen } from './overlay/overlay';
import './pane.css';
import { settingsPanel } from './panel/settings-panel';
import { linkedDeviceName, promptInWindow, promptOnPeer } from './remote/screens';
import { clock, wordsIn } from './script-lines';
import { P, reload } from './settings';
import type { TakeRating } from './takes';

/**
 * Limits the rows only; the card's heading still counts all takes.
 */
const MOST_TAKES = 40;

/**
 * Draws the view once from the log it is given. Only the summary follows later changes by itself;
 * for a new take or rating the caller has to draw a new pane.
 */
export function prompterPane(log: TimecodeLog): HTMLElement {
  const { id, script } = log;
  // Another window may have changed the settings. An open prompter over this page may just be changing one.
  if (!prompterOpen()) reload();
  // Fetches the log at the press, because the one passed in may be out of date by then.
  const replace = (): void => void importScript(byId('logs', id) ?? null, null, { view: 'prompter' });
  // A missing script and one without lines are treated alike: there is nothing to read or set, so
  // the pane only offers to add a script.
  if (!script?.paras.length) {
    const pane = empty(
      'The prompter reads a script full screen to the talent, at the speed they speak, and logs each take you roll. Add the script first.',
      button('📄 Add script', replace, 'primary'),
    );
    // Both forms of the pane carry this class, so it can be found and replaced whichever is shown.
    pane.classList.add('pr-pane');
    return pane;
  }
  const summary = h('p', { class: 'muted' });
  // Replaces only the contents of the paragraph. The settings panel calls this after a change, so
  // a new speed shows its reading time without the panel being drawn again under the user's
  // finger.
  const summarise = (): void => summary.replaceChildren(...nodes(facts(summaryOf(id))));
  summarise();
  return h(
    'div',
    { class: 'stack pr-pane' },
    h(
      'section',
      { class: 'card pr-launch' },
      h('b', null, script.name || 'Script'),
      summary,
      button('📜 Open the prompter', () => openPrompter(id), 'primary pr-open', { 'data-fk': 'prompter' }),
      otherScreens(id),
      !log.sync &&
        h(
          'p',
          { class: 'muted small' },
          'Not synced yet: takes are logged with the time of day. Sync this log to the camera and they carry its timecode.',
        ),
    ),
    h(
      'section',
      { class: 'card pr-screen' },
      h('h2', null, 'This screen'),
      settingsPanel(id, summarise, { goto: from => openPrompter(id, { from }), replace }),
    ),
    takesCard(log),
  );
}

/** A phone or a tablet can't give the prompter a window of its own. */
function otherScreens(logId: string): Child {
  // Holds false or the device's name, so it serves both as the condition and as the words on the
  // button.
  const peer = link.status === 'connected' && linkedDeviceName();
  // Judges by the main pointer: a coarse one, such as a finger, counts as a phone or a tablet.
  const computer = !matchMedia('(pointer: coarse)').matches;
  const explained = [
    peer && `Prompt on ${peer} shows the prompter there and makes this device its remote.`,
    computer &&
      'Second screen opens it in a window of its own, for the monitor in a rig, and makes this window its remote.',
  ].filter(Boolean);
  // Gives false if neither screen is on offer, and then nothing is shown, not even an empty row of
  // buttons.
  return (
    explained.length > 0 && [
      h(
        'div',
        { class: 'actions' },
        peer &&
          button(`🔗 Prompt on ${peer}`, () => promptOnPeer(logId), '', { 'data-fk': 'prompt-on-peer' }),
        computer &&
          button('🖥 Second screen', () => promptInWindow(logId), '', { 'data-fk': 'second-screen' }),
      ),
      h('p', { class: 'muted small' }, explained.join(' ')),
    ]
  );
}

/** Sums up what there is to read: "40 lines · 812 words to read · about 5:48 at 140 words a minute". */
function summaryOf(logId: string): string {
  const log = byId('logs', logId);
  // Words divided by words a minute gives minutes, and times 60 gives the seconds that clock()
  // writes out. With 120 words at 140 a minute that is 51.4 seconds, shown as 0:51. A log that is
  // gone counts as 0 lines.
  const words = wordsIn(log?.script, focusOf(log));
  return joinWithDots(
    count(log?.script?.paras.length ?? 0, 'line'),
    `${count(words, 'word')} to read`,
    `about ${clock((words / P.wpm) * 60)} at ${P.wpm} words a minute`,
  );
}

function takesCard(log: TimecodeLog): Child {
  const takes = log.notes.filter(({ kind }) => kind === 'roll');
  if (!takes.length) return null;
  const newest = by<LogNote>(({ at }) => String(at));
  // Highest take number first, and for equal numbers the later time first; a take without a number
  // counts as 0 and goes to the end. Sorting comes before the cut, so of 45 takes the list keeps
  // 45 down to 6. toSorted makes a new array and leaves the order of the log's notes alone.
  const shown = takes.toSorted((a, b) => (b.take ?? 0) - (a.take ?? 0) || newest(b, a)).slice(0, MOST_TAKES);
  return block(
    `Takes (${takes.length})`,
    h(
      'ol',
      { class: 'row-list ruled pr-takes' },
      shown.map(note => h('li', null, takeRow(log, note))),
    ),
  );
}

/**
 * A take without a duration hasn't been cut yet and is shown as “rolling”. One without a number is
 * called just “Take”.
 */
const takeRow = (log: TimecodeLog, note: LogNote): HTMLElement =>
  h(
    'div',
    { class: 'line' },
    h(
      'span',
      null,
      h('span', { class: 'muted' }, stampText(note.frames, log)),
      ' ',
      h('b', null, `Take ${note.take ?? ''}`.trim()),
      ` · ${note.dur ?? 'rolling'}`,
      note.quote && ` · from “${note.quote}”`,
    ),
    rateButtons(log.id, note),
  );

/** Pressing the rating that a take has clears it. */
const rateButtons = (logId: string, { id, take, rate }: LogNote): HTMLElement => {
  // Compares with the rating the row was drawn with. After “good” is stored, the row must be drawn
  // again before another press can clear it. The label names the take, since otherwise the buttons
  // of all rows would sound the same to a screen reader.
  const toggle = (rating: TakeRating, words: string): HTMLElement =>
    button(words, () => rateTake(logId, id, rate === rating ? null : rating), 'small', {
      'aria-pressed': String(rate === rating),
      'aria-label': nameFor(words, `Take ${take ?? ''}`.trim()),
      'data-fk': `${rating}:${id}`,
    });
  // The guard covers both buttons together. Without it, the second click of a double click would
  // meet the redrawn button and take the rating away again.
  return guardDoubleTap(
    h('span', { class: 'pr-ratings' }, toggle('good', '★ Good'), toggle('ng', '✕ No good')),
  );
};
