/** The tutorials of TC Notes: the list of logs, and an open log. */
import { tab, view } from '../hooks';
import { T } from '../tutorial';

/**
 * Each `T` call keeps its strings, in order, as the selectors to try, and the card points at the
 * first one that is visible. The broader or alternative selector therefore has to come last: the
 * first card falls back from the primary button to the whole page head, and "Your logs" from
 * `.list` to `.empty`, for a page without a list. No card here passes options, so all of them
 * count on the list of logs being on the page already.
 */
export const tcnotesSteps = [
  T(
    'One log per camera or day',
    '+ New log asks for a name, the camera’s frame rate, free run or record run, and the booking.',
    '#page .page-head .actions .btn.primary',
    '#page .page-head',
  ),
  T(
    'Link device',
    'Links your phone and laptop on one network, without internet or an account. The open log then stays the same on both.',
    '#page .page-head [data-fk=link]',
  ),
  T(
    'The idea',
    'Sync a log to your camera once. From then on, every note carries the camera’s timecode, and the editor finds the moment at once.',
    '#page .page-head + p',
    '#page p.muted.small',
  ),
  T(
    'Your logs',
    'Each log shows its date, frame rate, camera and booking, and how many notes it has. ✓ means that it is synced. Tap a log to open it. Logs are in your cloud copy too.',
    '#page .list',
    '#page .empty',
  ),
];

/**
 * The order matters, because a card without `before` relies on the view that an earlier card left
 * open. "Take a note" and "Your notes" follow `view('notes')`, and "Open it" follows
 * `view('prompter')`, so moving one of them can leave its selectors without a visible match. `T`
 * takes the trailing object as options and the strings as targets: "The script" gets three
 * selectors plus `before: tab(2)`, and the two `.empty` ones serve a log without a script. The
 * later card with `view('notes')` leaves the prompter again before the tour ends.
 */
export const tclogSteps = [
  T(
    'Link, export, settings',
    '🔗 links another device, Export hands the notes to the editor, and ⚙ has the log’s settings.',
    '.tc-log-head .actions',
  ),
  T(
    'Sync',
    'Type the camera’s timecode or scan its display. Sync again if the clock is off, for example after the camera was switched off.',
    '.tc-head .card-row .btn',
  ),
  T(
    'The clock',
    'The camera’s timecode, counted on this device, drop frame included. Dashes mean that the log is not synced. In record run, it stands still between takes.',
    '.tc-clock',
  ),
  T(
    'State',
    'The frame rate and mode, and how and when the log was synced. In record run, also the take that is being recorded.',
    '.tc-head > .muted.small',
  ),
  T(
    'Roll and cut',
    'Tap ● Roll when the camera starts recording and ■ Cut when it stops. Each take becomes a note with its length.',
    '.rollcut',
  ),
  T(
    'Notes, script, prompter',
    'The three views of a log. On a wide screen, the notes and the script are side by side.',
    '.tc-views',
    '.tc-modes',
    { before: view('notes') },
  ),
  T(
    'Take a note',
    'Just type. The note gets the timecode of your first letter, and Enter adds it. ⏺ Mark now stamps the moment without any words.',
    '.tc-composer',
  ),
  T(
    'Your notes',
    'Tap a note’s text or its timecode to change it. A quoted line opens in the script. Notes reach your linked device and your cloud copy too.',
    '.tc-notes',
  ),
  T(
    'The script',
    'With a script in the log, tap a line or select some words, and pin a timecode to them.',
    '.script',
    '.tc-pane .empty',
    '#page .empty',
    { before: tab(2) },
  ),
  T(
    'Replace or remove',
    'The script’s name, and how many lines and marks it has. If you replace or remove the script, your notes keep the words they quote.',
    '.sc-head',
    { before: tab(2) },
  ),
  T(
    'Mark a line',
    'First choose a line above. ⏱ Mark stamps it, and ✎ Mark + note adds your words. 📜 Prompt from here starts the prompter at that line, and ✏ Edit line changes it.',
    '.sc-bar',
    { before: tab(2) },
  ),
  T(
    'The prompter',
    'How long the script takes to read, the settings for this screen under Script, Format and Other, and your takes with their ratings.',
    '.pr-pane',
    { before: view('prompter') },
  ),
  T(
    'Open it',
    'Once there is a script, it opens full screen from here, with Roll and Cut for your takes. The ? in the prompter explains the rest.',
    '.pr-open',
    '.pr-pane.empty .btn.primary',
  ),
  T(
    'Back to the notes',
    'What you mark in the script and the takes you roll in the prompter are among the notes too.',
    '.tc-views',
    '.tc-modes',
    { before: view('notes') },
  ),
  T(
    'More walkthroughs',
    'Sync, Link device, Add script and Export each open a sheet with a ? at its top, for a walkthrough of its own.',
    '.tc-log-head .actions',
  ),
];
