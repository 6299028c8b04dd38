/** How loud the microphone's samples are, now and since the start. */

/** The level in decibels of samples between -1 and 1, with the microphone's calibration offset added. */
export function soundLevel(samples: Float32Array, offset: number): number {
  let energy = 0;
  for (const sample of samples) energy += sample * sample;
  const rms = Math.sqrt(energy / samples.length);
  return Math.max(0, 20 * Math.log10(Math.max(rms, 1e-7)) + offset);
}

/** How many levels the history holds: half a minute of them. */
export const HISTORY = 300;

/** The average, lowest and highest level since the start or the last reset, and the levels that were shown. */
export class LevelFigures {
  history: number[] = [];
  min = Infinity;
  max = -Infinity;
  private energy = 0;
  private frames = 0;
  private live = false;

  /** The steady level that holds as much energy as all frames together; NaN before the first. */
  get leq(): number {
    return 10 * Math.log10(this.energy / this.frames);
  }

  /** Counts one frame and returns its level. */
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

  /** Puts a level that is shown into the history. */
  keep(level: number): void {
    this.history = [...this.history, level].slice(-HISTORY);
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
 * An analyser that has just started hands out zeros where no sound has come in yet, which would stay the lowest level
 * for good. Sound comes in blocks of 128 samples, the oldest first.
 */
const isFilled = (samples: Float32Array): boolean => samples.subarray(0, 128).some(sample => sample !== 0);

/** What a level means for recording dialogue. */
export function dialogueNote(level: number): string {
  if (level < 35) return 'Very quiet — excellent for dialogue';
  if (level < 45) return 'Quiet room — good for sync sound';
  if (level < 55) return 'Moderate — use close mics / lavs';
  if (level < 70) return 'Noisy — expect to need lavs or ADR';
  if (level < 85) return 'Loud — dialogue will struggle';
  return 'Very loud — hearing protection zone';
}
