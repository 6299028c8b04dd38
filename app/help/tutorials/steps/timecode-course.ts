/** A shoot day with timecode, from start to finish, on a practice log. */
import {
  backToNotes,
  closeSheets,
  openExportSheet,
  openLinkSheet,
  openPractice,
  openSyncSheet,
  tab,
  toLogs,
  view,
} from '../hooks';
import { C, T } from '../tutorial';

/**
 * Lets a checklist card be written with one item per argument. The items are joined by a newline,
 * with none at the end, so lines('a', 'b') gives 'a\nb'. The numbers and bullets are typed into
 * the items themselves, so inserting a step in On set, in order means renumbering the ones after
 * it.
 */
const lines = (...sentences: string[]): string => sentences.join('\n');

/**
 * The hooks lay a route: the list of logs, the practice log, the sync sheet, the notes, the
 * script, the prompter, the link sheet and the export sheet. Cards without a hook depend on the
 * last one that ran. Recording right now? up to Start again all need the sheet opened by What the
 * phone thinks, and The clock then closes it. A card put in between must leave that state alone or
 * restore it. Hooks such as toLogs are passed as they are, while tab(2) and view('prompter') are
 * called here because they return the hook.
 */
export const timecodeCourseSteps = [
  C(
    'Timecode, start to finish',
    'A shoot day with timecode, in about five minutes and without a camera. You work on a practice log, and can delete it from its ⚙ afterwards. Next and Back turn the cards, and Skip ends the walkthrough.',
  ),
  C(
    'What timecode is',
    'The camera stamps every frame with a running clock: hours, minutes, seconds and frames, such as 10:24:05:12. A note with the same timecode leads the editor straight to that frame.',
  ),
  C(
    'Free run or record run',
    'In free run, the camera’s clock always counts, which suits several cameras or separate sound. In record run, common with one camera, it counts only while recording. The camera’s timecode menu says which it is.',
  ),
  C(
    'Frame rate',
    'Match the rate of the camera’s timecode, not of its sensor: mostly 23.976, 25 or 29.97. Drop frame, with a semicolon before the frames, skips some numbers to keep real time. At the wrong rate, your notes drift away from the picture.',
  ),
  T(
    'Start a log',
    '+ New log starts one for each camera and day, with its name, frame rate, mode and booking. For this walkthrough, Zarn makes a practice log.',
    '#page .page-head .actions .btn.primary',
    { before: toLogs },
  ),
  T(
    'Your logs',
    'Each log shows its frame rate, camera and booking. ✓ means that it is synced. Tap a log to open it. Your logs are in your cloud copy too.',
    '#page .list',
  ),
  T(
    'Inside a log',
    '‹ Logs goes back to the list. 🔗 links another device, Export hands over your notes, and ⚙ has the settings.',
    '.tc-log-head',
    { before: openPractice },
  ),
  T(
    'Sync',
    'Sync once for each log. From then on, this button says Re-sync. Next opens its sheet.',
    '.tc-head .card-row .btn',
  ),
  T(
    'What the phone thinks',
    'What your camera should show at this moment. If it is a second off, sync again.',
    '.sheet .tc-live',
    { before: openSyncSheet },
  ),
  T(
    'Recording right now?',
    'In record run, tick this if the camera is recording as you sync.',
    '.sheet label.check.card',
  ),
  T(
    'Type what the camera shows',
    'Type the timecode and tap Sync at the instant the camera shows it. The trick: type the next full minute, and tap as the camera gets there.',
    '.sheet .row-edit',
  ),
  T(
    'Or scan the display',
    'Point the phone at the camera’s display and tap Scan. The moment of the tap counts, and the digits are worked out after it. The text reader is downloaded once.',
    '.sheet .tc-cam-btn',
    '.sheet .tc-cam',
    '.sheet .cam-wrap',
  ),
  T(
    'Start again',
    'Clear sync forgets the camera’s timecode. Sync again after the camera was switched off or its timecode was set, and whenever the clock is off.',
    '.sheet .tc-clear',
  ),
  T(
    'The clock',
    'Your phone now counts along with the camera. Before the first sync, there are only dashes here. In record run, the clock waits between takes.',
    '.tc-clock',
    { before: closeSheets },
  ),
  T(
    'State',
    'The frame rate and mode, and how and when the log was synced. In record run, also the take that is being recorded.',
    '.tc-head > .muted.small',
  ),
  C(
    'Roll and cut',
    'In record run, a log also has ● Roll and ■ Cut. Tap them together with the camera’s button, and each take becomes a note with its length. The practice log is in free run, so it has neither.',
  ),
  T(
    'Take a note',
    'Type as soon as something happens. The note gets the timecode of your first letter, however long you take. Enter adds it.',
    '.tc-composer',
    { before: backToNotes },
  ),
  T(
    'Mark now',
    'No time for words? This stamps the moment, and you can add the text later. “Next note at” shows the timecode of the note you are typing.',
    '.tc-composer .card-row .btn',
  ),
  T(
    'Your notes',
    'They are in the order of their timecode. Tap the text or the timecode to change it. Notes from before the first sync say “unsynced”. A quoted line opens in the script.',
    '.tc-notes',
  ),
  T(
    'The script',
    'A log can hold a script, from Word, PDF, Final Draft, Fountain or plain text. Pin timecodes to its lines, or to words you select. This log has the sample script.',
    '.script',
    '#page .tc-pane .empty',
    { before: tab(2) },
  ),
  T(
    'Mark a line',
    'What you choose in the script appears here, beside the running timecode. ⏱ Mark stamps it, and ✎ Mark + note adds your words. The line then carries the timecode, too.',
    '.sc-bar',
  ),
  T(
    'Replace or remove',
    'The script’s name, and how many lines and marks it has. Replace brings in a new version. Your notes and the words they quote stay.',
    '.sc-head',
  ),
  T(
    'The prompter',
    'For pieces to camera, the prompter reads the script to the talent, full screen. Set it up for this screen here.',
    '.pr-pane',
    { before: view('prompter') },
  ),
  C(
    'Takes from the prompter',
    'Roll and Cut in the prompter log takes too, and ask how each one was. One that starts further down is noted as a pickup, with its line. ⚑ marks the line being read. Without a sync, takes have the time of day.',
  ),
  T(
    'Link a laptop',
    'Two devices can share a log. One shows a code, the other scans it, and then the first scans the reply. It takes no internet and no account. The two compare their clocks, so their timecodes agree.',
    '.sheet .actions.center',
    '.sheet .link-code',
    '.sheet .link-state',
    {
      // Written out as a function because this card needs two moves, where most others hand over a
      // single hook. The last hook before it switched to the prompter, and the card in between has
      // none, so the course is still in that view when it gets here.
      async before() {
        // The second pair of parentheses is needed: view('notes') only returns the hook, as it
        // does for the prompter card, and the second call runs it. Without it, await would receive
        // a function, carry on at once and leave the view unchanged, with no error to show for it.
        await view('notes')();
        // Runs after the change of view has finished, so the sheet is not opened while the page
        // behind it is still switching. The card's three selectors all begin with .sheet, so none
        // of them can match until a sheet is there. If the change of view fails, the error leaves
        // the hook and this line is not reached.
        await openLinkSheet();
      },
    },
  ),
  T(
    'Export for the editor',
    'Share the notes as text that anyone can read, or as a spreadsheet (.csv) or marker file for the editing program.',
    '.sheet .sheet-body',
    { before: openExportSheet },
  ),
  T(
    'Log settings',
    '⚙ changes the frame rate and mode, and whether takes become notes. It also deletes a log: do that with this one when you are done.',
    '.tc-log-head .actions .icon-btn',
    { before: closeSheets },
  ),
  C(
    'On set, in order',
    lines(
      '1. Make a log for each camera.',
      '2. Match its frame rate and mode to the camera.',
      '3. Sync it.',
      '4. Type a note whenever something happens.',
      '5. Compare the clock with the camera after every break.',
      '6. Export the notes the same evening.',
    ),
  ),
  C(
    'When something looks wrong',
    lines(
      '• Timecodes are seconds out: sync again.',
      '• The clock shows dashes, or notes say “unsynced”: sync the log.',
      '• You have two cameras: make a log for each.',
      '• Phone and laptop disagree: link them, and they compare their clocks.',
      'The 📖 Guide has more.',
    ),
  ),
];
