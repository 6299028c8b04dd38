/** Voice-follow: whether it is offered, the user's consent, and the listening that goes with one stage. */
import { h } from '../../core/base/element';
import { isApp } from '../../core/native';
import { lsGet, lsSet } from '../../core/store/device';
import { button } from '../../core/ui/components';
import { hidesData } from '../../core/ui/cover';
import { sheet, sheetFoot } from '../../core/ui/sheet';
import type { PrompterLine } from '../script-lines';
import { P } from '../settings';
import type { StageState } from '../stage/stage';
import { listen, speechRecogniserClass, type ScriptListener } from './listen';

const CONSENT = 'huvo-voice-ok';

/** The phone shell's web view lacks the permission, and the desktop shell's browser has no speech service. */
export const voiceSupported = (): boolean => !isApp && !globalThis.zarnDesktop && !!speechRecogniserClass();

export const voiceAgreed = (): boolean => lsGet(CONSENT) === '1';
export const agreeVoice = (): void => void lsSet(CONSENT, '1');

/** Whether the user of this device has voice-follow on. A linked device can switch on the setting, but not consent. */
export const isVoiceFollowOn = (): boolean => P.voice && voiceSupported() && voiceAgreed();

const VOICE_NOTE =
  'Voice-follow listens through this device’s microphone while the prompter runs, and moves the script along as the talent reads it. To turn speech into words it uses the browser’s own speech recognition: Chrome, Edge and the Android app send the sound to Google’s speech service for that, and Safari to Apple’s. Zarn records nothing and keeps nothing; it only matches the words to the script. It stops when the prompter pauses or closes, and you can turn it off at any time with 🎙.';

/** Asks for consent, and calls `then` if the user agrees. */
export function askVoice(then: () => void): void {
  const { close } = sheet('Voice-follow', [
    h('p', null, VOICE_NOTE),
    sheetFoot(
      button('Not now', () => close()),
      button(
        '🎙 Turn on voice-follow',
        () => {
          agreeVoice();
          close();
          then();
        },
        'primary',
      ),
    ),
  ]);
}

const TROUBLES = new Map([
  [
    'unsupported',
    'This browser cannot turn speech into words. Voice-follow works in Chrome, Edge and Safari.',
  ],
  [
    'not-allowed',
    'Voice-follow needs the microphone. Allow it for Zarn in the browser or the phone’s settings, then turn 🎙 on again.',
  ],
  [
    'service-not-allowed',
    'The speech service is not available here. In Chrome, Edge or Safari voice-follow can use it.',
  ],
  ['audio-capture', 'No microphone was found.'],
  [
    'network',
    'Voice-follow needs a connection to the speech service, which it could not reach. The prompter carries on at its speed.',
  ],
  ['language-not-supported', 'The speech service does not offer this device’s language.'],
]);

/** Returns the sentence to show for a recogniser's error code. */
const voiceTrouble = (code: string): string =>
  TROUBLES.get(code) ?? 'Voice-follow could not start. The prompter carries on at its speed.';

export interface VoiceListener {
  /** Starts or stops listening, as the stage's state requires. */
  check(state: StageState): void;
  listening(): boolean;
  stop(): void;
}

/**
 * Listens while a stage runs with voice-follow on.
 * @param getLines returns another array once the script has changed
 * @param fail receives the sentence to show when listening failed. The caller then turns voice-follow off.
 */
export function earFor(
  getLines: () => PrompterLine[],
  aim: (line: string, through: number) => void,
  fail: (sentence: string) => void,
): VoiceListener {
  let listener: ScriptListener | null = null;
  let seenMoves = 0;
  let seenLines: PrompterLine[] = [];

  function stop(): void {
    listener?.stop();
    listener = null;
  }

  return {
    check({ playing, counting, moves, ...place }) {
      // While the app is locked, the microphone is off.
      const wanted = isVoiceFollowOn() && playing && !counting && !hidesData();
      if (!wanted) return stop();
      const lines = getLines();
      const changed = moves !== seenMoves || lines !== seenLines;
      [seenMoves, seenLines] = [moves, lines];
      if (listener) return changed ? listener.goOnFrom(place, lines) : undefined;
      let failed = false;
      const started = listen({
        lines,
        from: place,
        onAim: aim,
        onStatus(status) {
          if (!('error' in status)) return;
          failed = true;
          listener = null;
          fail(voiceTrouble(status.error));
        },
      });
      // `listen` may have reported a failure before it returned.
      if (!failed) listener = started;
    },
    listening: () => !!listener,
    stop,
  };
}
