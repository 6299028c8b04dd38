/** Plays and pauses the text, frame by frame, and counts down before it runs. */
import { P } from '../settings';
import { countdown } from './countdown';

interface PlaybackHost {
  /** Called in every frame, with the seconds since the last one and the time of this one. */
  onFrame: (seconds: number, now: number) => void;
  /** Called four times a second while the text runs. */
  onBeat: () => void;
  /** Called when the text starts or stops, and when a countdown does. */
  onChange: () => void;
  /** Called before the text starts to run. */
  onPlay: () => void;
  /** Whether the talent hasn't begun to read, so that they need a countdown. */
  atStart: () => boolean;
}

export interface Playback {
  /** Shows the countdown. */
  el: HTMLElement;
  state(): { playing: boolean; counting: boolean };
  play(): void;
  pause(): void;
  /** Counts down at the start of the script, and plays at once anywhere else. */
  start(): void;
  toggle(): void;
  countDown(): void;
}

const BEAT_MS = 250;
/** The longest step of one frame in seconds, so that the text never jumps after the page has stalled. */
const LONGEST_STEP = 0.1;

export function playback({ onFrame, onBeat, onChange, onPlay, atStart }: PlaybackHost): Playback {
  const count = countdown(onChange);
  let playing = false;
  let nextFrame = 0;
  let beat = 0;

  function frame(now: number, before: number): void {
    onFrame(Math.min(LONGEST_STEP, (now - before) / 1000), now);
    // `onFrame` may have paused it.
    if (playing) nextFrame = requestAnimationFrame(next => frame(next, now));
  }

  function play(): void {
    if (playing) return;
    onPlay();
    playing = true;
    beat = window.setInterval(onBeat, BEAT_MS);
    nextFrame = requestAnimationFrame(now => frame(now, now));
    onChange();
  }

  function pause(): void {
    count.stop();
    if (!playing) return;
    playing = false;
    cancelAnimationFrame(nextFrame);
    clearInterval(beat);
    onChange();
  }

  const countDown = (): void => count.start(P.count, play);

  function start(): void {
    if (!playing && atStart()) countDown();
    else play();
  }

  return {
    el: count.el,
    state: () => ({ playing, counting: count.running() }),
    play,
    pause,
    start,
    toggle() {
      if (playing || count.running()) pause();
      else start();
    },
    countDown,
  };
}
