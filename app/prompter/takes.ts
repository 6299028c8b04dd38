/** Roll, Cut, marks and ratings. They log on this device, and drive the stage wherever it shows. */
import { h } from '../core/base/element';
import { joinWithDots } from '../core/base/text';
import { byId } from '../core/store/database';
import type { LogNote } from '../core/store/model';
import { button } from '../core/ui/components';
import { announce } from '../core/ui/messages';
import { haptic } from '../core/ui/prefs';
import { me } from '../tcnotes/clock';
import { rateTake } from '../tcnotes/logs';
import { quoteOf } from '../tcnotes/quote';
import { paraOf } from '../tcnotes/script/changes';
import {
  endTake,
  isRolledOrCutElsewhere,
  lastTake,
  markLine,
  openTake,
  startTake,
  type Pickup,
} from '../tcnotes/takes';
import type { PrompterLine } from './script-lines';
import type { StageCommand } from './stage/stage';

/** Sends a command to the stage that is being prompted. */
export type SendStageCommand = (command: StageCommand, argument?: unknown) => void;

/** The text of a mark: a flag, with the take that is running. */
export const markNoteText = (logId: string): string => {
  const take = openTake(logId);
  return take ? `⚑ Take ${take.number}` : '⚑';
};

const nextSaid = (lines: PrompterLine[], from: number): number =>
  lines.findIndex(({ role }, at) => at >= from && role === 'say');

/**
 * Ends the open take, or starts one from the next line that is read aloud.
 * @param at the index of the stage's current line, or -1
 * @returns after a Cut, the take's note, or null if the log keeps none
 */
export function rollOrCut(
  logId: string,
  lines: PrompterLine[],
  at: number,
  drive: SendStageCommand,
): { cut: LogNote | null } | { rolled: true } {
  const isRunning = !!openTake(logId);
  // Just after a press on the linked device, a press here means what the button said before.
  const isCut = isRunning !== isRolledOrCutElsewhere(logId);
  if (isCut) {
    drive('pause');
    return { cut: isRunning ? endTake(logId) : lastTake(logId) };
  }
  const place = nextSaid(lines, at);
  const line = lines[place];
  // A take that starts below the first line is a pickup.
  const pickup: Pickup | undefined =
    line && place > nextSaid(lines, 0)
      ? { para: line.id, quote: quoteOf(paraOf(byId('logs', logId), line.id) ?? line) }
      : undefined;
  startTake(logId, pickup);
  drive('go', { from: line?.id });
  return { rolled: true };
}

/**
 * Ends a take that is timed by the wall clock, because the prompter closes. On a synced log in record run, the camera's
 * take goes on until it is cut there. A take that another device started goes on until that device cuts it: it may have
 * done so while the devices weren't linked.
 */
export function endOwnTake(logId: string): void {
  const log = byId('logs', logId);
  const isOwn = !log?.openDev || log.openDev === me.id;
  if (log?.open && isOwn && !(log.mode === 'record' && log.sync)) endTake(logId);
}

/** Marks the line that is being read, and returns its text, or an empty string if there is no line. */
export function flagLine(logId: string, lines: PrompterLine[], at: number): string {
  const line = lines[nextSaid(lines, at)] ?? lines[Math.max(0, at)];
  if (!line) return '';
  markLine(logId, line.id, markNoteText(logId));
  return line.text;
}

export type TakeRating = 'good' | 'ng';

/** Shows the rating of a take in a box, and returns the function that rates it. */
export function ratingBox(
  box: HTMLElement,
  logId: string,
  { id, take, dur }: LogNote,
): (rating: TakeRating) => void {
  const rate = (rating: TakeRating): void => {
    box.hidden = true;
    if (!rateTake(logId, id, rating)) return;
    haptic(15);
    announce(`Take ${take}: ${rating === 'good' ? 'good' : 'no good'}`);
  };
  box.replaceChildren(
    h('b', null, joinWithDots(`Take ${take}`, dur)),
    button('★ Good', () => rate('good')),
    button('✕ No good', () => rate('ng')),
    button('Later', () => (box.hidden = true), 'ghost'),
  );
  box.hidden = false;
  return rate;
}
