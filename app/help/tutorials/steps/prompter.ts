/** The tutorials of the full-screen prompter and of its remote. */
import { prPanel, prShow } from '../hooks';
import { C, T } from '../tutorial';

/**
 * prPanel and prShow are called while the array is built, and what they return is the hook, so
 * their arguments are fixed from the start. The tour begins with prPanel(false) for the text and
 * the reading line, passes true for the cards about the panel, and ends with false again for
 * Close. Cards such as Speed have no hook and take the screen as it is. The second argument of
 * prShow goes with the selector: 'scenes' and 'scroll' are also the data-twirl values, so rename
 * both together. The countdown differs, with 'count' in the hook and .pr-count-set as its target.
 */
export const tcpromptSteps = [
  T(
    'The script, full screen',
    'Tap the text to start and stop it, and drag it to move it. Hold a line to start from it, mark it or edit it.',
    '.pr-line.now',
    { before: prPanel(false) },
  ),
  T(
    'The reading line',
    'The talent reads beside this arrow, and lines already read step back. Drag the arrow up or down, even while the script runs. Tap it for its look.',
    '.pr-marker',
    { before: prPanel(false) },
  ),
  T(
    'Roll and Cut',
    '● Roll logs a take, counts down and starts the script. ■ Cut logs its length and asks how it was. From further down in the script, the take is a pickup.',
    '.pr-roll',
  ),
  T('Play and pause', 'Runs the script without a take. From the top, it counts down first.', '.pr-play'),
  T(
    'A line at a time',
    '▲ and ▼ go back and on by a line. ⚑ marks the line being read, with the timecode.',
    '.pr-prev',
    '.pr-next',
    '.pr-flag',
  ),
  T(
    'Voice-follow',
    'The script follows the talent’s voice instead of a set speed. The first time, Zarn says where the sound goes. It keeps nothing. The key V turns it on and off.',
    '.pr-voice',
  ),
  T(
    'Speed',
    'In words a minute, at any text size. The arrow keys change it too. While the script runs, − and + stay in the corner.',
    '.pr-speed',
  ),
  T('Text size', 'Bigger or smaller text. The column keeps its width.', '.pr-size'),
  T(
    'The camera’s timecode',
    'Once the log is synced, the camera’s timecode runs here. Takes and marks carry it.',
    '.pr-tc',
  ),
  T(
    'The controls',
    'They are out while you set up, and slide away when the script starts. ⚙ brings them back, and Escape puts them away.',
    '.pr-panel',
    { before: prPanel(true) },
  ),
  T(
    'Script, Format and Other',
    'What is read, how it looks, and how it runs. The settings are kept on this device, and open where you left them.',
    '.pr-panel .pr-tabs',
    { before: prPanel(true) },
  ),
  T(
    'Jump to a scene',
    'Tap a heading to go there. For a pickup, Find a line looks for a few of its words.',
    '.pr-panel [data-twirl="scenes"]',
    { before: prShow('script', 'scenes') },
  ),
  T(
    'The countdown',
    'Off, or 3, 5 or 10 seconds. It comes before a take, and before ▶ Play from the top.',
    '.pr-count-set',
    { before: prShow('other', 'count') },
  ),
  T(
    'Scrolling',
    'A mouse wheel or trackpad scrolls the script. While it runs, it waits for you and carries on from there. Off, only a finger moves the text.',
    '.pr-panel [data-twirl="scroll"]',
    { before: prShow('other', 'scroll') },
  ),
  C(
    'Clickers and pedals',
    'Space plays and pauses, Page Up and Page Down move a line, and the arrow keys change the speed. R rolls and cuts, and F marks the line. While the script runs, the mouse pointer stays out of sight.',
  ),
  T(
    'Close',
    '✕ or Escape closes the prompter. If the controls are out, the first Escape puts them away. In free run, the take ends too. In record run, it goes on until you tap Cut in the log.',
    '.pr-close',
    { before: prPanel(false) },
  ),
];

/**
 * Some class names are shared with the full-screen prompter, so these cards have to be used while
 * the remote is showing. Roll and Cut narrows .pr-roll to the one inside .pr-rpad, and the card
 * after it points at the whole pad. Close has the same bare .pr-close as the prompter's own
 * tutorial, but a different text, because here it closes two screens. There are no hooks: the
 * settings card describes ⚙ without opening it. The facts about takes, pickups and keys are
 * repeated from the prompter's cards, so a change in behaviour means editing both.
 */
export const tcremoteSteps = [
  T(
    'A remote',
    'The prompter is on your other screen, and this is its remote. Takes and marks are logged here.',
    '.pr-title',
  ),
  T(
    'Where it is',
    'Whether it is rolling, counting down, running or paused, and how long is left to read.',
    '.pr-rstatus',
  ),
  T(
    'Roll and Cut',
    '● Roll logs a take here, and counts down and starts over there. ■ Cut logs its length and asks how it was. From further down in the script, the take is a pickup.',
    '.pr-rpad .pr-roll',
  ),
  T(
    'The rest of the buttons',
    'Play and pause, a line back or on, ⚑, speed and text size all act on the other screen. 🎙 Voice-follow listens on this device.',
    '.pr-rpad',
  ),
  T('The script', 'The line being read is lit. Tap any line to send the prompter there.', '.pr-rlist'),
  T('Its settings', '⚙ has the other screen’s own settings, under Script, Format and Other.', '.pr-settings'),
  C(
    'Keys',
    'A clicker, pedal or keyboard on this device drives the other screen: Space plays and pauses, and R rolls and cuts.',
  ),
  T('Close', '✕ closes the remote, and the prompter on the other screen with it.', '.pr-close'),
];
