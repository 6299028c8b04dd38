/** The text of the timecode guide, in the order of a shoot day. */
import type { GuideSection } from './guide';

/**
 * The sections follow the same layout as the money guide. withIcons treats "⚙", "●" and "+" as
 * icons, but not "→" or the minus sign "−", so a line can still break after those two. The 3.6
 * seconds come from one hour of frames: 86,400 at 24 against 86,313.6 at 23.976, a gap of 86.4
 * frames, or 3.6 seconds at 24. Recalculate it if you change the rates in that example. “Walk me
 * through it” in the last section quotes the label in courseButton, so change the two together.
 */
export const GUIDE: readonly GuideSection[] = [
  [
    'What timecode is, and why notes need it',
    'A camera stamps every frame it records with its timecode: hours, minutes, seconds and frames, from a clock inside the camera. A note that carries the same timecode leads the editor straight to the frame you meant.',
    'Zarn learns that clock once. You read the timecode off the camera, and from then on Zarn counts along with it. It never connects to the camera, and changes nothing on it.',
  ],
  [
    'Before the shoot',
    'Make a log for each camera and each day: + New log in TC Notes. Give it a title that you will still understand in a month, such as “Harbour film, day 2, A cam”. Exported files are named after it.',
    '“Camera frame rate” is the rate of the camera’s timecode. 25 is usual in Europe, 23.976 and 29.97 in North America. DF stands for drop frame: it skips some frame numbers to keep pace with the clock on the wall, and shows a semicolon before the frames.',
    '“Timecode mode” is how the camera counts. Free run never stops, not even between takes. Record run counts only while the camera records. The camera’s menu has this setting, usually under “Timecode” or “TC”. If you can choose, choose free run: you sync once and can forget about it.',
    'If notes drift away from the picture, one of these two is usually wrong. With the log at 24 and the camera at 23.976, they are 3.6 seconds apart after an hour.',
  ],
  [
    'Syncing',
    'Open the log and tap Sync. Type the timecode that the camera shows, without the colons, and tap Sync at the moment the camera shows it. It is easier with a head start: type a time ten seconds ahead, then wait for the camera to get there.',
    'Or let Zarn read it. Tap 📷 Use camera, fill the box with the camera’s timecode display, and tap Scan. What counts is the moment of your tap, so a slow reading does no harm. Compare it with the camera before you tap “Use this”. Some displays can’t be read; then type it.',
    'In record run, the sheet also asks whether the camera is recording right now. Tick that only if it is. A stopped camera holds its last timecode, and Zarn then holds it too.',
    'Compare the log’s clock with the camera now and then, above all after a new battery. If they differ, tap Re-sync. Notes that you have already taken keep their timecode.',
    'With several cameras, make a log for each and sync each to its own. If the cameras share one timecode, from a sync box or a cable, one log will do for all of them.',
  ],
  [
    'During the shoot',
    'Just start typing. The note takes the timecode of your first letter, however long the sentence gets. Enter adds it.',
    '⏺ Mark now stamps this moment without any words. You can add them later.',
    'In record run, tap ● Roll when the camera starts and ■ Cut when it stops. Each take becomes a note with its length. ☆ Rate calls it good, and a second tap no good.',
    'Tap a note’s text to change it, and its timecode to correct that. Notes from before the first sync say “unsynced”, and stand at the top until you give them a timecode.',
  ],
  [
    'Scripts',
    'A log can carry its script. Tap 📄 Add script and choose a Word, PDF, Final Draft, Fountain or text file: it is read on this device. If the script has VIDEO and AUDIO columns, the audio column is what is read out. Save a Google Doc as Word first, or copy and paste its text. To see how it all works, tap “Try a sample script”.',
    'Tap a line, or press and hold to choose words in it, then ⏱ Mark: the note is pinned to that place, with its timecode. ✏ Edit line changes the line or takes it out. If you replace the script, your notes stay and still quote their lines.',
  ],
  [
    'The teleprompter',
    'A log’s Prompter view tells you how long its script takes to read. 📜 Open the prompter shows it full screen. From the list of logs, 📜 Prompter is the quick way there.',
    '⚙ brings out the controls, under three icons. Script has the scenes, the search for a line and whose lines are read. Format has the text, the reading line and the mirror for a rig. Other has the countdown, the speed, scrolling and the keys.',
    'Tap the text to start it and to stop it, and drag it to move it. − and + change the speed, in words a minute. The arrow at the side marks the reading line: drag it up or down, or tap it for its colour and shape. Hold a line to start from it, mark it or edit it.',
    '● Roll counts down, starts the script and logs a take. ■ Cut ends the take and asks how it was: ★ Good or ✕ No good. A take that starts further down is logged as a pickup, with the line it began on. ⚑ marks the line being read.',
    'Clickers, pedals and keyboards work too. Space plays and pauses, Page Down and Page Up move a line, the arrow keys change the speed, R rolls and cuts, F marks the line, and Esc closes.',
    'With 🎙 on, the script follows the voice that reads it. This needs Chrome, Edge or Safari, and the browser sends the sound to Google or Apple to turn it into words. Zarn itself records nothing.',
    'You can roll takes without a sync: they are logged with their length and the time of day. Once the log is synced, they carry the camera’s timecode as well. In record run, ● Roll and ■ Cut also start and stop the log’s clock, so tap them together with the camera.',
  ],
  [
    'The prompter on another screen',
    'Link two devices, as in the next section, and the Prompter view gets a button that begins with 🔗 Prompt on. The other device, say a tablet in front of the lens, then shows the script, and the one in your hand is its remote.',
    'On a computer, 🖥 Second screen opens the prompter in a window of its own, for the monitor in a rig. Drag the window there if it doesn’t go by itself, and tap ⛶ Fill this screen. The desktop app does both for you.',
  ],
  [
    'A phone and a laptop together',
    '🔗 Link device connects two devices on the same Wi‑Fi or hotspot, without an account or the internet. One shows a code and the other scans it, then the other way round. After that, the open log is the same on both: its sync, its script, every take and every note.',
    'So the phone can stand by the camera, to sync and to roll, while you type on the laptop. Zarn measures how far the two clocks differ and allows for it. The link ends when you close Zarn on either device.',
  ],
  [
    'After the shoot',
    'Export, at the top of the log, shares your notes as text or as a spreadsheet (CSV).',
    'It also makes markers for your editing program. Avid Media Composer: Markers window → its menu → Import Markers. DaVinci Resolve: right-click the timeline → Timelines → Import → Timeline Markers from EDL. Premiere Pro: File → Import. Final Cut Pro: File → Import → XML. Try it on a copy of the project first.',
    'Logs are saved with the rest of your data. If you have linked a storage, they are in its copy too, and on your other devices.',
  ],
  [
    'When something looks wrong',
    'The notes are seconds out: compare the frame rate and the timecode mode under ⚙ with the camera’s, then tap Re-sync.',
    'The clock shows only dashes: the log isn’t synced yet. Tap Sync.',
    'A note says “unsynced”: it was taken before the sync. Tap that word and type the timecode.',
    'The phone and the laptop show different times: link them once, so that Zarn can compare their clocks. It remembers the difference for a day.',
    'The camera shows a semicolon before the frames and Zarn a colon, or the other way round: only one of them counts in drop frame. Choose the matching rate under ⚙, with or without DF.',
    'You would rather try it all first: “Walk me through it” makes a practice log that needs no camera. Delete it under its ⚙ when you are done.',
  ],
];
