/** Turns voice-follow on and off for one stage, which may be on another screen. */
import type { PrompterLine } from '../script-lines';
import { setSetting } from '../settings';
import type { SendStageCommand } from '../takes';
import { askVoice, earFor, voiceAgreed, type VoiceListener } from './voice';

interface VoiceHost {
  lines: () => PrompterLine[];
  /** Sends a command to the stage that follows the voice. */
  drive: SendStageCommand;
  /** Called before the user is asked to agree. */
  onAsk?: () => void;
  /** Called after the user has turned voice-follow on or off. */
  onSwitch: (on: boolean) => void;
  /** Called after voice-follow went off because listening failed, with the sentence to show. */
  onFailure: (sentence: string) => void;
}

export interface VoiceSwitch extends VoiceListener {
  turn(on: boolean): void;
}

export function voiceSwitch({ lines, drive, onAsk, onSwitch, onFailure }: VoiceHost): VoiceSwitch {
  const store = (on: boolean): void => {
    setSetting('voice', on);
    drive('follow', on);
  };
  const listener = earFor(
    lines,
    (id, frac) => drive('aim', { id, frac }),
    sentence => {
      store(false);
      onFailure(sentence);
    },
  );
  function turn(on: boolean): void {
    if (on && !voiceAgreed()) {
      onAsk?.();
      return askVoice(() => turn(true));
    }
    store(on);
    onSwitch(on);
  }
  return { ...listener, turn };
}
