/** Calculates sound levels from microphone samples, and keeps running statistics. */

/** Returns the RMS level in decibels of samples between -1 and 1, plus the calibration offset. */
export function soundLevel(samples: Float32Array, offset: number): number {
  let energy = 0;
  for (const sample of samples) energy += sample * sample;
  const rms = Math.sqrt(energy / samples.length);
  return Math.max(0, 20 * Math.log10(Math.max(rms, 1e-7)) + offset);
}

/** The number of levels in the history chart, which covers 30 seconds. */
export const HISTORY_LENGTH = 300;

/** Tracks the average, minimum and maximum level since the last reset, and the history of displayed levels. */
export class LevelFigures {
  history: number[] = [];
  min = Infinity;
  max = -Infinity;
  private energy = 0;
  private frames = 0;
  private live = false;

  /** The equivalent continuous level (the energy average of all frames), or NaN before the first frame. */
  get leq(): number {
    return 10 * Math.log10(this.energy / this.frames);
  }

  /** Adds one frame of audio to the statistics, and returns its loudness in dB. */
  add(samples: Float32Array, offset: number): number {
    if (!this.live && isFilled(samples)) {
      this.live = true;
      this.reset();
    }
    const level = soundLevel(samples, offset);
    this.energy += 10 ** (level / 10);
    this.frames++;
    this.min = Math.min(this.min, level);
    this.max = Math.max(this.max, level);
    return level;
  }

  /** Appends a displayed level to the history. */
  keep(level: number): void {
    this.history = [...this.history, level].slice(-HISTORY_LENGTH);
  }

  reset(): void {
    this.history = [];
    this.min = Infinity;
    this.max = -Infinity;
    this.energy = 0;
    this.frames = 0;
  }
}

/**
 * Whether the AnalyserNode's buffer is full of audio. It starts out as zeros, which would be recorded as the minimum
 * level. Audio enters from the end in blocks of 128 samples, so the first block is the last to fill.
 */
const isFilled = (samples: Float32Array): boolean => samples.subarray(0, 128).some(sample => sample !== 0);

/** Describes how suitable a noise level is for recording dialogue. */
export function dialogueNote(level: number): string {
  if (level < 35) return 'Very quiet — excellent for dialogue';
  if (level < 45) return 'Quiet room — good for sync sound';
  if (level < 55) return 'Moderate — use close mics / lavs';
  if (level < 70) return 'Noisy — expect to need lavs or ADR';
  if (level < 85) return 'Loud — dialogue will struggle';
  return 'Very loud — hearing protection zone';
}
