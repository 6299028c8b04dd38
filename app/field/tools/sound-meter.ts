/** The sound meter tool, for checking a location's background noise before recording. */
import { h, svg } from '../../core/base/element';
import { button } from '../../core/ui/components';
import { openMedia } from '../../core/ui/media';
import { calibration, saveCalibration } from '../defaults';
import { dialogueNote, HISTORY_LENGTH, LevelFigures } from '../sound-level';
import { numberBox } from './number-box';
import { readouts } from './readouts';
import { startButton } from './starter';

/**
 * Must be a power of two, as `fftSize` requires. At 48 kHz it covers about 43 ms, longer than a
 * frame at 60 Hz, so consecutive windows overlap and no sound falls between them.
 */
const SAMPLES = 2048;
/** The interval between display updates in ms, slow enough to read. The statistics still include every frame. */
const PAINT_EVERY = 100;
/**
 * The size is in viewBox units and `top` is in dB: a level of 110 or more is drawn along the upper
 * edge.
 */
const CHART = { width: 320, height: 70, top: 110 };

const MICROPHONE: MediaStreamConstraints = {
  // Turn off the browser's audio processing, which would change the measured level.
  audio: { echoCancellation: false, noiseSuppression: false, autoGainControl: false },
};

/** Formats a level, or returns a dash before the first measurement. */
const shown = (decibels: number): string => (Number.isFinite(decibels) ? String(Math.round(decibels)) : '—');

/**
 * The frame loop, the reset button and the calibration box share `figures` and `offset` through
 * this closure, so a change made by one is seen by the loop on its next frame.
 */
export function noise(body: HTMLElement): () => void {
  let figures = new LevelFigures();
  let offset = calibration();

  const level = h('p', { class: 'big level' });
  const bar = h('div', { class: 'level-bar', 'aria-hidden': true });
  const meaning = h('p', { class: 'level-words' });
  const totals = h('div');
  const line = svg('polyline', {});

  // Reads `figures` at the time of the press, because `idle` swaps in a new object.
  const reset = button('Reset', () => figures.reset());
  const { button: start, stop } = startButton({
    words: 'Start metering',
    device: 'Microphone',
    run,
    onProblem: idle,
    next: reset,
  });

  async function run(signal: AbortSignal): Promise<MediaStream> {
    const microphone = await openMedia(MICROPHONE, signal);
    const context = new AudioContext();
    // `close` rejects only if the context is already closed.
    signal.addEventListener('abort', () => void context.close().catch(() => {}));
    // A browser may create the context suspended, in which case the analyser would deliver no
    // sound.
    await context.resume();
    // The user may have left during the wait. Throwing hands control to the `catch` in
    // `startButton`, which ignores failures once the signal is aborted.
    signal.throwIfAborted();

    const analyser = new AnalyserNode(context, { fftSize: SAMPLES });
    // The analyser is not connected to the context's destination, so the microphone is not played
    // back through the speaker.
    context.createMediaStreamSource(microphone).connect(analyser);
    const samples = new Float32Array(SAMPLES);
    let painted = 0;
    const listen = (now: number): void => {
      // Ends the loop, since the next frame is only requested further down.
      if (signal.aborted) return;
      analyser.getFloatTimeDomainData(samples);
      // Every frame goes into the statistics, while `keep` below runs only for painted frames. The
      // chart's history therefore grows by at most ten entries a second.
      const loud = figures.add(samples, offset);
      if (now - painted >= PAINT_EVERY) {
        painted = now;
        figures.keep(loud);
        paint(loud, dialogueNote(loud));
      }
      requestAnimationFrame(listen);
    };
    requestAnimationFrame(listen);
    return microphone;
  }

  /** Clears the statistics and shows `words` instead of a measurement. */
  function idle(words: string): void {
    figures = new LevelFigures();
    // NaN is shown as a dash and leaves the bar empty.
    paint(NaN, words);
  }

  function paint(loud: number, words: string): void {
    level.textContent = `${shown(loud)} dB`;
    // The bar is full at 120 dB: a level of 60 gives 60 / 1.2 = 50%.
    bar.style.setProperty('--level', `${Math.min(100, (loud || 0) / 1.2)}%`);
    meaning.textContent = words;
    totals.replaceChildren(
      readouts(
        ['Avg (Leq)', `${shown(figures.leq)} dB`],
        ['Min', shown(figures.min)],
        ['Max', shown(figures.max)],
      ),
    );
    line.setAttribute(
      'points',
      figures.history
        .map((value, at) => {
          // Dividing by the length minus one puts the last entry of a full history exactly on the
          // right edge. A shorter history covers only the left part of the chart.
          const x = (at / (HISTORY_LENGTH - 1)) * CHART.width;
          // SVG's y axis points down, so the level is subtracted from the height: 55 dB gives 70 −
          // 0.5 × 70 = 35, and 110 dB gives 0.
          const y = CHART.height - (Math.min(value, CHART.top) / CHART.top) * CHART.height;
          return `${x.toFixed(1)},${y.toFixed(1)}`;
        })
        .join(' '),
    );
  }

  idle('Tap start and keep the phone still, mic uncovered.');
  body.append(
    h(
      'div',
      { class: 'two' },
      h(
        'div',
        { class: 'card' },
        level,
        bar,
        meaning,
        h('div', { class: 'actions' }, start, reset),
        totals,
        svg(
          'svg',
          {
            class: 'level-line',
            viewBox: `0 0 ${CHART.width} ${CHART.height}`,
            preserveAspectRatio: 'none',
            'aria-hidden': 'true',
          },
          line,
        ),
      ),
      h(
        'div',
        { class: 'card' },
        h(
          'label',
          { class: 'field' },
          h('span', { class: 'field-label' }, 'Calibration offset (dB) '),
          numberBox(
            'Calibration offset',
            offset,
            decibels => {
              // The offset is part of every level already counted, so the statistics start again.
              // Otherwise the average, minimum and maximum would mix levels from before and after
              // the change.
              offset = decibels;
              saveCalibration(offset);
              figures.reset();
            },
            { step: 1 },
          ),
        ),
        h(
          'p',
          { class: 'muted small' },
          'Phone microphones aren’t calibrated, so this is an estimate. Compare against a reference meter once and adjust the offset to match.',
        ),
      ),
    ),
  );
  // Aborting the signal closes the audio context and lets the frame loop run out.
  return stop;
}
