/** What the buttons and the keys do, in the prompter and in its remote alike. */
import { h } from '../core/base/element';
import { guardDoubleTap } from '../core/ui/tap-guard';
import { watchDoublePress } from '../tcnotes/takes';
import type { RunPrompterAction, PrompterAction } from './keys';
import type { PrompterLine } from './script-lines';
import { P } from './settings';
import type { StageCommand } from './stage/stage';
import { flagLine, ratingBox, rollOrCut, type SendStageCommand, type TakeRating } from './takes';
import { voiceSupported } from './voice/voice';

interface ActionHost {
  logId: string;
  lines(): PrompterLine[];
  /** The index of the line that is being read, or -1. */
  current(): number;
  /** Whether the script was read to its end, so that the next take starts at the top. */
  atEnd(): boolean;
  drive: SendStageCommand;
  /** Called after a take has started or ended. */
  draw(): void;
  /** Receives the text of a line that was marked. */
  onMark?(text: string): void;
  setVoice(on: boolean): void;
  close(): void;
}

type OwnAction = Exclude<PrompterAction, StageCommand>;

/** @returns what buttons and keys call, and the box in which the last take is rated */
export function prompterActions(host: ActionHost): { act: RunPrompterAction; rating: HTMLElement } {
  const { logId, lines, current, atEnd, drive } = host;
  // The box goes away when it is pressed, and a click on the script below would start it.
  const rating = guardDoubleTap(
    h('div', { class: 'pr-rate', role: 'group', 'aria-label': 'Rate the take', hidden: true }),
  );
  const isDoublePress = watchDoublePress();
  let rate: ((rating: TakeRating) => void) | undefined;

  const own: Record<OwnAction, () => void> = {
    roll() {
      if (isDoublePress()) return;
      const done = rollOrCut(logId, lines(), atEnd() ? -1 : current(), drive);
      if ('rolled' in done) rating.hidden = true;
      else if (done.cut) rate = ratingBox(rating, logId, done.cut);
      host.draw();
    },
    flag() {
      const text = flagLine(logId, lines(), current());
      if (text) host.onMark?.(text);
    },
    good: () => rating.hidden || rate?.('good'),
    ng: () => rating.hidden || rate?.('ng'),
    voice: () => voiceSupported() && host.setVoice(!P.voice),
    close: () => host.close(),
  };
  const isOwn = (action: PrompterAction): action is OwnAction => Object.hasOwn(own, action);

  return {
    rating,
    act(action, argument) {
      if (isOwn(action)) own[action]();
      else drive(action, argument);
    },
  };
}
