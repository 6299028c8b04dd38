/** The tutorials of the sheets of TC Notes. */
import { T } from '../tutorial';

/**
 * With no hooks, these cards need the sync sheet to be open already. The walkthrough in
 * timecode-course.ts describes the same parts with the same classes behind a .sheet prefix, so a
 * renamed class has to be changed in both places.
 */
export const tcsyncSteps = [
  T(
    'What the phone thinks',
    'Once the log is synced, this is what your camera should show now. If it shows something else, sync again.',
    '.tc-live',
  ),
  T(
    'Recording right now?',
    'In record run, the camera only counts while it records. Tick this if it is recording as you sync.',
    'label.check.card',
  ),
  T(
    'Type it',
    'Type the digits that the camera shows, and tap Sync at the instant it shows them. It is easiest to type a time that is a few seconds ahead.',
    '.row-edit',
  ),
  T(
    'Scan it',
    'Tap 📷 Use camera, fill the box with the camera’s display, and tap Scan. The moment of the tap counts, however long the reading takes. The text reader is downloaded the first time.',
    '.tc-cam',
    '.cam-wrap',
  ),
  T('Start again', 'Clear sync stops the clock. Your notes keep their timecodes.', '.tc-clear'),
];

/**
 * Linked has a target only while data-s is connected, since the attribute is part of its selector.
 * Before the two scans are done, it matches nothing. The walkthrough uses .link-state without that
 * condition, because its single card covers the whole exchange.
 */
export const tclinkSteps = [
  T(
    'A direct link',
    'A phone and a laptop on one network, without internet or an account. The link ends when you close Zarn on either of them. Your cloud copy carries on.',
    '.sheet-body p.small.muted',
  ),
  T(
    'Two scans',
    'Show a code on one device and scan it with the other. Then the first one scans the reply. Without a camera, copy each code and paste it on the other device.',
    '.actions.center',
    '.link-code',
  ),
  T(
    'Linked',
    'The two have compared their clocks, so their timecodes agree. The open log, its sync and its notes stay the same on both, until you tap Unlink.',
    '.link-state[data-s=connected]',
  ),
];

/**
 * Each way of bringing in a script has its own class, so a new source needs a card of its own. The
 * promise about notes and quoted words when replacing a script is also made in the walkthrough,
 * under Replace or remove: keep the two in agreement.
 */
export const tcimportSteps = [
  T('A script you have used', 'Scripts from your other logs. This log gets a copy.', '.imp-recent'),
  T(
    'A script file',
    'Word, PDF, Final Draft, Fountain or plain text, read on this device. VIDEO and AUDIO columns are understood, and the prompter shows what is bold or underlined. On a computer, you can also drop the file here.',
    '.imp-word',
  ),
  T(
    'Google Docs',
    'With Google switched on, choose the Doc in Google’s own picker. Without it, download the Doc as Word, share it from the Docs app, or paste its text.',
    '.imp-gdocs',
  ),
  T('Try a sample', 'A short script, to try out the marks and the prompter.', '.tc-sample'),
  T(
    'What was found',
    'The first lines of the script appear here. If they look right, use it. When you replace a script, your notes and the words they quote stay.',
    '.import-preview',
  ),
];

/**
 * The first card points at the whole body of the sheet and the second at the marker part, so the
 * general target comes before the narrow one. The walkthrough sums up both in one card.
 */
export const tcexportSteps = [
  T(
    'Text or spreadsheet',
    'Text is easy to read for anyone. The spreadsheet (.csv) has the timecode, the note, the script line and the time of day in columns.',
    '.sheet-body',
  ),
  T(
    'Markers for the edit',
    'A file for Avid Media Composer, DaVinci Resolve, Premiere Pro or Final Cut Pro, with a marker for every note that has a timecode. Under each button is how to import it.',
    '.tc-markers',
  ),
];
