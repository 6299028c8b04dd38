/**
 * Keeps the open log identical on two linked devices. Each device sends its open log after every change, and merges what
 * it receives. The script can be large, so it is sent only when the other device asks for it.
 */
import { isObject } from '../../core/base/value';
import { byId, db, subscribe, update } from '../../core/store/database';
import { same } from '../../core/store/compare';
import { mergeLog, outlives } from '../../core/store/merge';
import type { Draft, Script, TimecodeLog } from '../../core/store/model';
import { normalise, time } from '../../core/store/shape';
import { hidesData, uncovered, whenUncovered } from '../../core/ui/cover';
import { toast } from '../../core/ui/messages';
import { prompter } from '../slots';
import { logSwitched, openedLog, redraw, switchLog } from '../state';
import { rememberRollOrCutElsewhere, openTake } from '../takes';
import { link, onChange, onMessage, send, type LinkMessage } from './connection';

/** The log that the linked device has open. It may have been deleted here. */
let peerLog: string | null = null;
/** The last log that was sent, as text. */
let lastSent = '';
/** The `scriptAt` of each script that was asked for. It is stored only with the script itself. */
const awaited = new Map<string, number>();

/** Returns the log that the linked device has open, if this device shows another one. */
export const logOnLinkedDevice = (shownId: string): TimecodeLog | undefined =>
  link.status === 'connected' && peerLog !== shownId ? byId('logs', peerLog) : undefined;

/** Identifies a version of a script. */
const revOf = (script: Script | null | undefined): string | null =>
  script ? script.rev || script.imported || 'x' : null;

/** The form in which a log is sent. */
function wire({ script, ...log }: TimecodeLog): object {
  return { ...log, scriptRev: revOf(script) };
}

/** Sends the open log if it has changed since it was last sent. A locked device waits until it is unlocked. */
function maybeSend(): void {
  const open = link.status === 'connected' && !hidesData() && openedLog();
  if (!open) return;
  const message = { t: 'log', log: wire(open) };
  const text = JSON.stringify(message);
  // A refused message is sent again with the next change.
  if (text !== lastSent && send(message)) lastSent = text;
}

/** Stores a merged log with the timestamps that it has. */
function store(log: TimecodeLog): void {
  const own = byId('logs', log.id);
  if (own && same(own, log)) return;
  const wasRunning = !!openTake(log.id);
  update(
    ({ logs }) => {
      if (own) logs.splice(logs.indexOf(own as Draft<TimecodeLog>), 1, log as Draft<TimecodeLog>);
      else logs.push(log as Draft<TimecodeLog>);
    },
    { keepTimes: true },
  );
  if (own && !!openTake(log.id) !== wasRunning) rememberRollOrCutElsewhere(log.id);
}

const shaped = (log: object): TimecodeLog | undefined => normalise({ logs: [log] }).logs[0];

function receiveLog({ log }: LinkMessage): void {
  if (!isObject(log)) return;
  const { script: _, scriptRev, ...fields } = log;
  const theirs = shaped(fields);
  const deletedAt = theirs && Object.hasOwn(db.deleted, theirs.id) ? time(db.deleted[theirs.id]) : 0;
  if (!theirs || !outlives(theirs, deletedAt)) return;
  const { id } = theirs;

  const own = byId('logs', id);
  const { script = null, scriptAt = 0 } = own ?? {};
  const ownScript = { script, scriptAt: time(scriptAt) };
  let merged = own ? mergeLog(own, { ...theirs, ...ownScript }, db.deleted) : { ...theirs, ...ownScript };

  const changed = scriptRev !== revOf(script);
  const newer = theirs.scriptAt - ownScript.scriptAt;
  awaited.delete(id);
  if (typeof scriptRev === 'string' && changed && newer >= 0) {
    awaited.set(id, theirs.scriptAt);
    send({ t: 'script?', id });
  } else if (newer > 0 && (scriptRev === null || !changed))
    merged = { ...merged, script: changed ? null : script, scriptAt: theirs.scriptAt };
  store(merged);

  const moved = peerLog !== id;
  peerLog = id;
  const open = openedLog();
  if (!own && !open?.notes.length && !open?.sync) follow(merged);
  else if (moved) redraw();
}

function follow({ id, title }: TimecodeLog): void {
  const from = link.peer?.name || 'the linked device';
  switchLog(id, 'notes');
  // Toasts show over the lock screen, so this one waits until the app is unlocked.
  void whenUncovered().then(() => toast(`Following “${title}” from ${from}`));
}

function sendScript({ id }: LinkMessage): void {
  // The other device asks again when this one is unlocked and sends its log.
  if (hidesData()) return;
  const log = typeof id === 'string' && byId('logs', id);
  if (log) send({ t: 'script', id, script: log.script ?? null });
}

function receiveScript({ id, script }: LinkMessage): void {
  const own = typeof id === 'string' && byId('logs', id);
  const scriptAt = own && awaited.get(own.id);
  if (!own || scriptAt === undefined) return;
  awaited.delete(own.id);
  const theirs = shaped({ ...own, script: isObject(script) ? script : null, scriptAt });
  // A line can have been changed here since the script was asked for.
  if (theirs) store(mergeLog(own, theirs, db.deleted));
}

let connected = false;
onChange(({ status }) => {
  const was = connected;
  connected = status === 'connected';
  if (!connected || was) return;
  peerLog = null;
  lastSent = '';
  awaited.clear();
  maybeSend();
});
uncovered.on(() => {
  lastSent = '';
  maybeSend();
});
subscribe(maybeSend);
logSwitched.on(maybeSend);

const RECEIVERS = new Map<unknown, (message: LinkMessage) => void>([
  ['log', receiveLog],
  ['script?', sendScript],
  ['script', receiveScript],
]);
onMessage(message => RECEIVERS.get(message.t)?.(message));

onMessage(message => {
  if (typeof message.t !== 'string' || !message.t.startsWith('pr-')) return;
  // If the teleprompter can't be fetched, the message is lost, as it would be without a link.
  for (const load of prompter.entries())
    load().then(
      ({ fromLink }) => fromLink(message),
      () => {},
    );
});
