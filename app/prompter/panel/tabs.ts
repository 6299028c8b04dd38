/** The contents of the settings panel's three tabs. */
import { h, type Child } from '../../core/base/element';
import { count, joinWithDots } from '../../core/base/text';
import { button, choiceRow } from '../../core/ui/components';
import type { Script } from '../../core/store/model';
import { analyse, quote, speakersOf } from '../script-lines';
import {
  clampSize,
  clampWpm,
  COLS,
  COUNT_LENGTHS,
  DIRS,
  MARKS,
  SIZES,
  SPACINGS,
  type PrompterSettings,
} from '../settings';
import { findLineControls } from './find-line';
import { lowerCaseLabel, lineSum, ON_OFF, type ChangeSetting, type SettingControls } from './kit';

/**
 * One folding section of a tab. The panel turns it into a details element and joins nothing else
 * to it, so whatever a section needs must be in its content.
 */
export interface TwirlDown {
  /**
   * Serves as the data-twirl attribute, as the key under which the device remembers whether the
   * section is open, and as the argument of the panel's show(). The three tabs share one such
   * record, so an id must not repeat across them, and a renamed one loses its remembered state.
   */
  id: string;
  title: string;
  /** The current settings in a few words, shown while the section is closed. */
  summary: string;
  content: Child;
}

/**
 * All that a tab gets to work with. The panel builds it anew at each render, so a tab keeps no
 * state of its own, and its handlers may close over these values as long as a render follows each
 * change.
 */
export interface PanelTabContext {
  settings: PrompterSettings;
  /** Changes a setting without rendering the panel again. */
  set: ChangeSetting;
  /**
   * Stores the value, renders the panel again and then reports the key to the host, in that order.
   */
  change: ChangeSetting;
  controls: SettingControls;
  /**
   * Null or undefined when the log has no script or isn't found.
   */
  script: Script | null | undefined;
  /**
   * The chosen speaker, or an empty string for everyone.
   */
  focus: string;
  /**
   * Stores the choice with the log instead of among the settings, then renders and reports
   * "focus".
   */
  setFocus: (speaker: string) => void;
  /**
   * Leaving this out removes the sections for scenes and for finding a line.
   */
  goto?: (line: string) => void;
  replace?: () => void;
  /** What was typed in Find a line. */
  typed: string;
  /**
   * Only remembers the words, for the next render to put back in the box. The results are
   * refreshed by the find controls themselves.
   */
  onType: (typed: string) => void;
}
export type PanelTab = (context: PanelTabContext) => TwirlDown[];

const KEYS_HELP =
  'Clickers, foot pedals and keyboards: Space plays and pauses, Page Down and Page Up move a line, ← → and ↑ ↓ change the speed, R rolls and cuts, F marks the line, V turns voice-follow on and off, Esc closes.';

const note = (text: string): HTMLElement => h('p', { class: 'muted small' }, text);
/**
 * A choice row takes pairs, so just the key and the label of each column are kept.
 */
const columnOptions = COLS.map(([key, label]) => [key, label] as const);

/**
 * Starts with how the script shows, then adds the sections that the host's callbacks and the
 * script allow.
 */
export const scriptTab: PanelTab = context => {
  const { settings, script, focus, goto, replace, typed, onType } = context;
  const lines = analyse(script, focus, settings.dirs);
  const twirls = [howItShows(context)];
  if (replace)
    twirls.push({
      id: 'replace',
      title: 'Import or replace',
      summary: script
        ? joinWithDots(script.name || 'Script', `${script.paras.length} lines`)
        : 'no script yet',
      content: [
        note(
          'A Word file, PDF, Final Draft, Fountain or plain text, a Google Doc, pasted text, or a script from another log. Replacing it keeps your notes and their quotes.',
        ),
        button(script ? '📄 Replace the script…' : '📄 Add a script…', replace, '', { 'data-fk': 'replace' }),
      ],
    });
  const [first] = lines;
  // An empty script has no first line to go to, so the tab ends here, as it does when the host
  // can't move the prompter.
  if (!goto || !first) return twirls;
  const headings = lines.filter(({ role }) => role === 'head');
  // The words are part of the focus key because the first line may itself be a heading: the button
  // for the top and the heading's own would otherwise share a key.
  const lineButton = (id: string, words: string): HTMLElement =>
    h(
      'button',
      {
        type: 'button',
        class: 'pr-line-button',
        dir: 'auto',
        'data-fk': `goto:${id}:${words}`,
        onclick: () => goto(id),
      },
      words,
    );
  twirls.push(
    {
      id: 'scenes',
      title: 'Jump to a scene',
      summary: headings.length ? count(headings.length, 'heading') : 'no headings in this script',
      content: [
        lineButton(first.id, '↑ The top of the script'),
        headings.map(({ id, text }) => lineButton(id, quote(text))),
        !headings.length && note('This script has no scene or section headings: Find a line finds any line.'),
      ],
    },
    {
      id: 'find',
      title: 'Find a line',
      summary: 'a few words, then the line',
      content: findLineControls(lines, goto, typed, onType),
    },
  );
  return twirls;
};

function howItShows({
  settings: { dirs, names },
  controls,
  script,
  focus,
  setFocus,
}: PanelTabContext): TwirlDown {
  const speakers = speakersOf(script);
  // With a single speaker there is nothing to choose between, so both the choice and its part of
  // the summary are left out.
  const several = speakers.length > 1;
  // With BOB chosen out of two speakers, the summary reads "directions dimmed · names shown ·
  // BOB’s lines".
  return {
    id: 'show',
    title: 'How it shows',
    summary: joinWithDots(
      `directions ${lowerCaseLabel(DIRS, dirs)}`,
      `names ${names ? 'shown' : 'hidden'}`,
      several && (focus ? `${focus}’s lines` : 'everyone’s lines'),
    ),
    content: [
      controls.seg('Directions', 'dirs', DIRS),
      controls.seg('Speaker names', 'names', [
        [true, 'Shown'],
        [false, 'Hidden'],
      ]),
      several && [
        choiceRow(
          'Lines to read',
          'focus',
          [['', 'Everyone'], ...speakers.map(speaker => [speaker, speaker] as const)],
          focus,
          setFocus,
        ),
        note('Choosing one speaker dims the others’ lines, so they are still there as cues.'),
      ],
    ],
  };
}

/**
 * Covers the text, the reading line and the rig. Labels in the summaries are looked up in the same
 * tables that supply the choices, so the two can't drift apart.
 */
export const formatTab: PanelTab = ({ settings, change, controls }) => {
  const { size, spacing, col, mark, mirror, flip } = settings;
  const letters = `about ${SIZES[size]} letters a line`;
  // Here size is an index into SIZES, so a press moves by one entry, within what clampSize allows.
  // It steps from the size at this render, which works because change renders again: with set, a
  // second press would give the same size as the first.
  const resize = (by: number) => (): void => change('size', clampSize(size + by));
  // A mark that was dragged, such as 0.42, has no label in MARKS. The lookup then gives an empty
  // string, which brings up the note with "42% down the screen".
  return [
    {
      id: 'text',
      title: 'Text',
      summary: joinWithDots(
        letters,
        `${lowerCaseLabel(SPACINGS, spacing)} spacing`,
        `${lowerCaseLabel(columnOptions, col)} column`,
      ),
      content: [
        controls.stepper(
          'pr-set-size',
          'Text size',
          letters,
          ['Smaller text', resize(-1)],
          ['Bigger text', resize(1)],
        ),
        controls.seg('Line spacing', 'spacing', SPACINGS),
        controls.seg('Column', 'col', columnOptions),
      ],
    },
    {
      id: 'line',
      title: 'Reading line',
      summary: lineSum(settings),
      content: [
        controls.seg('Where it sits', 'mark', MARKS),
        !lowerCaseLabel(MARKS, mark) &&
          note(`Where it was dragged to: ${Math.round(mark * 100)}% down the screen.`),
        note(
          'Or drag its arrow on the prompter: the pointer moves and the script stays where it is. Its menu (tap the arrow, or right-click the line) has the rest of these.',
        ),
        controls.lineLook(),
      ],
    },
    {
      id: 'rig',
      title: 'Rig',
      summary: joinWithDots(mirror ? 'mirrored' : 'not mirrored', flip ? 'upside down' : 'upright'),
      content: [
        controls.seg('Mirror', 'mirror', [
          [false, 'Off'],
          [true, 'Mirrored for a rig'],
        ]),
        controls.seg('Upside down', 'flip', [
          [false, 'Off'],
          [true, 'On'],
        ]),
      ],
    },
  ];
};

/**
 * Passes its whole context on to the countdown, which needs the quiet set as well as change.
 */
export const otherTab: PanelTab = context => {
  const { settings, change, controls } = context;
  const { wpm, wheel } = settings;
  const speed = `${wpm} words a minute`;
  // Steps from the speed at this render: at 140, Faster asks for 145, and clampWpm has the last
  // word on the limits.
  const faster = (by: number) => (): void => change('wpm', clampWpm(wpm + by));
  // A countdown of 0 means off, so the summary tests the number itself.
  return [
    {
      id: 'count',
      title: 'Countdown',
      summary: settings.count ? `${settings.count} s before a take` : 'off',
      content: countdownControl(context),
    },
    {
      id: 'speed',
      title: 'Speed',
      summary: speed,
      content: [
        controls.stepper('pr-set-speed', 'Speed', speed, ['Slower', faster(-5)], ['Faster', faster(5)]),
        note(
          '← → and ↑ ↓ change it too, and while it runs with its buttons away, the − and + in the bottom corner.',
        ),
      ],
    },
    {
      id: 'scroll',
      title: 'Scrolling',
      summary: `mouse and trackpad ${wheel ? 'on' : 'off'}`,
      content: [
        controls.seg('Scroll with mouse or trackpad', 'wheel', ON_OFF),
        note(
          'On, a mouse wheel or a trackpad scrolls the script as a web page scrolls; while it runs, it holds while you scroll and carries on from there. Off, the wheel, the trackpad and dragging with a mouse leave it where it is; a finger still drags it.',
        ),
      ],
    },
    {
      id: 'keys',
      title: 'Keys and clickers',
      summary: 'Space, Page Up and Down, the arrows',
      content: note(KEYS_HELP),
    },
  ];
};

/** Switching the countdown off keeps its length, so that switching it on again brings it back. */
const countdownControl = ({
  settings: { count: seconds, countLen },
  set,
  change,
}: PanelTabContext): HTMLElement =>
  h(
    'div',
    { class: 'stack pr-count-set' },
    choiceRow(
      'Countdown before a take',
      'count',
      [
        [false, 'Off'],
        [true, 'On'],
      ],
      seconds > 0,
      on => change('count', on ? countLen || seconds || 3 : 0),
    ),
    seconds > 0 &&
      choiceRow(
        'How long the countdown is',
        'countLen',
        COUNT_LENGTHS.map(length => [length, `${length} s`] as const),
        seconds,
        length => {
          // The length is stored quietly first, so that one press gives one render and one report,
          // both from the change below. After "5 s", Off sets count to 0 but leaves countLen at 5,
          // which is what On then picks up.
          set('countLen', length);
          change('count', length);
        },
      ),
  );
