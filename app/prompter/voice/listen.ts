/** Turns what the microphone hears into the talent's place in the script. Nothing heard is kept. */
import type { PrompterLine } from '../script-lines';
import type { StageState } from '../stage/stage';
import { alignAnywhere, tokensOf, wordsOf, type Token } from './align';

interface RecognitionEvent extends Event {
  readonly results: ArrayLike<ArrayLike<{ readonly transcript: string }>>;
}

/** The part of the browser's speech recogniser that is used here. TypeScript's DOM types lack it. */
export interface SpeechRecogniser {
  continuous: boolean;
  interimResults: boolean;
  maxAlternatives: number;
  lang: string;
  onstart: (() => void) | null;
  onresult: ((event: RecognitionEvent) => void) | null;
  onerror: ((event: { readonly error: string }) => void) | null;
  onend: (() => void) | null;
  start(): void;
  abort(): void;
}
type SpeechRecogniserClass = new () => SpeechRecogniser;

export const speechRecogniserClass = (): SpeechRecogniserClass | undefined => {
  const scope = globalThis as {
    SpeechRecognition?: SpeechRecogniserClass;
    webkitSpeechRecognition?: SpeechRecogniserClass;
  };
  return scope.SpeechRecognition ?? scope.webkitSpeechRecognition;
};

/** Errors after which listening again would fail too. Others, such as "no-speech", only end the recogniser. */
const FATAL = ['not-allowed', 'service-not-allowed', 'audio-capture', 'network', 'language-not-supported'];
const RESTART_MS = 250;
/** In silence, a recogniser ends after several seconds. One that ends sooner this often in a row doesn't work. */
const SHORTEST_MS = 1000;
const MOST_FAILURES = 20;
const RESULTS = 3;

/** The place at the reading line: a line's id, and how far through the line it is, from 0 to 1. */
type Place = Pick<StageState, 'line' | 'through'>;

interface ListenOptions {
  lines: PrompterLine[];
  /** Where the talent starts. */
  from: Place;
  /** Called with a line and how far through it the talent is, from 0 to 1. */
  onAim: (line: string, through: number) => void;
  onStatus: (status: { listening: true } | { error: string }) => void;
}

export interface ScriptListener {
  /** Call it when the user has moved the text, or when the script has changed. */
  goOnFrom: (place: Place, lines: PrompterLine[]) => void;
  stop: () => void;
}

export function listen({ lines, from, onAim, onStatus }: ListenOptions): ScriptListener {
  const Recogniser = speechRecogniserClass();
  if (!Recogniser) {
    onStatus({ error: 'unsupported' });
    return { goOnFrom: () => undefined, stop: () => undefined };
  }
  let tokens: Token[] = [];
  /** The index of the next word in `tokens`. */
  let cursor = 0;
  let on = true;
  let recogniser: SpeechRecogniser | null = null;
  /** How often in a row it ended at once without having heard anything. */
  let failures = 0;

  /** Expects the word at a place, or the next one that is read aloud: headings, names and directions aren't. */
  function goOnFrom({ line, through }: Place, script: PrompterLine[]): void {
    tokens = tokensOf(script);
    const start = script.findIndex(({ id }) => id === line);
    const rest = new Set(script.slice(Math.max(0, start)).map(({ id }) => id));
    const first = tokens.findIndex(({ id }) => rest.has(id));
    const token = tokens[first];
    if (!token) cursor = tokens.length;
    else cursor = token.id === line ? first + Math.floor(through * (token.n - 1)) : first;
  }

  function stop(error?: string): void {
    on = false;
    recogniser?.abort();
    if (error) onStatus({ error });
  }

  function follow(results: RecognitionEvent['results']): void {
    failures = 0;
    const last = Array.from(results).slice(-RESULTS);
    const at = alignAnywhere(tokens, cursor, wordsOf(last.map(result => result[0]?.transcript).join(' ')));
    const token = tokens[at];
    if (!token || at === cursor) return;
    cursor = at;
    onAim(token.id, (token.k + 1) / token.n);
  }

  /** @returns false if the recogniser refused */
  function start(Recogniser: SpeechRecogniserClass): boolean {
    const started = new Recogniser();
    recogniser = started;
    started.continuous = true;
    started.interimResults = true;
    started.maxAlternatives = 1;
    started.lang = navigator.language || 'en-GB';
    // The user may allow the microphone only after the prompter was closed.
    started.onstart = () => on || started.abort();
    started.onresult = ({ results }) => on && follow(results);
    started.onerror = ({ error }) => on && FATAL.includes(error) && stop(error);
    const startedAt = performance.now();
    started.onend = () => {
      if (!on) return;
      failures = performance.now() - startedAt < SHORTEST_MS ? failures + 1 : 0;
      if (failures > MOST_FAILURES) stop('start');
      else setTimeout(() => on && start(Recogniser), RESTART_MS);
    };
    try {
      started.start();
      return true;
    } catch {
      stop('start');
      return false;
    }
  }

  goOnFrom(from, lines);
  if (start(Recogniser)) onStatus({ listening: true });
  return { goOnFrom, stop: () => stop() };
}
