/** The white balance tool, which measures the colour temperature of the light on a grey card. */
import { h } from '../../core/base/element';
import { button } from '../../core/ui/components';
import { facts } from '../../core/ui/facts';
import { openMedia, rearCamera } from '../../core/ui/media';
import {
  averageColour,
  exposureNote,
  lightName,
  lockKelvin,
  readLight,
  sampleSquare,
  shownKelvin,
  tintText,
  type LightReading,
} from '../kelvin';
import { startButton } from './starter';

/** The measured square is scaled down to this many pixels per side before it is averaged. */
const SAMPLE = 32;

export function wb(body: HTMLElement): () => void {
  let live: LightReading | null = null;
  let held: LightReading | null = null;

  const picture = h('video', { muted: true, playsInline: true, autoplay: true, hidden: true });
  const swatch = h('span', { class: 'swatch', 'aria-hidden': true });
  const words = h(
    'div',
    { class: 'wb-words' },
    h('p', null, 'Point the camera at a neutral grey or white card in the light you want to measure.'),
  );
  const note = h('p', { class: 'muted small' });
  const turn = (): void => {
    held = held ? null : live;
    hold.textContent = held ? 'Release' : 'Hold reading';
  };
  const hold = button('Hold reading', turn, '', { disabled: true });
  const { button: start, stop } = startButton({
    words: 'Start camera',
    device: 'Camera',
    run,
    onProblem(problem) {
      picture.hidden = hold.disabled = true;
      words.replaceChildren(h('p', null, problem));
    },
    next: hold,
  });

  const view = h('div', { class: 'viewfinder' }, picture, h('i', { class: 'reticle' }), start);

  async function run(signal: AbortSignal): Promise<MediaStream> {
    const camera = await openMedia(rearCamera(), signal);
    picture.srcObject = camera;
    picture.hidden = false;
    // On a phone, this brings both the viewfinder and the reading below it on screen.
    view.scrollIntoView();
    hold.disabled = false;
    const lockedAt = await lockWhiteBalance(camera.getVideoTracks()[0]);
    note.textContent = lockedAt
      ? `Camera white balance locked at ${lockedAt}K, so the reading reflects the light on your card.`
      : 'This camera keeps auto white balance on, so readings drift toward neutral. Treat them as a rough indication and trust a grey card + your camera’s own WB for exact work.';

    const sample = sampler(picture);
    const look = (): void => {
      if (signal.aborted) return;
      const colour = sample();
      const light = colour && readLight(colour, lockedAt);
      if (light) {
        live = light;
        paint(held ?? light, exposureNote(light));
      }
      requestAnimationFrame(look);
    };
    look();
    return camera;
  }

  function paint(light: LightReading, exposure: string): void {
    const rgb = [light.red, light.green, light.blue].map(Math.trunc).join(', ');
    swatch.style.background = `rgb(${rgb})`;
    words.replaceChildren(
      h('p', null, h('b', { class: 'big' }, `${shownKelvin(light.kelvin)}K`), exposure),
      h('p', null, facts(lightName(light.kelvin), tintText(light.tint))),
      h('p', { class: 'muted small' }, `RGB ${rgb}${held ? ' · held' : ''}`),
    );
  }

  body.append(
    h(
      'div',
      { class: 'two' },
      view,
      h('div', { class: 'card' }, h('div', { class: 'wb-reading' }, swatch, words), hold, note),
    ),
  );
  return stop;
}

/** Returns a function that samples the average colour at the video's centre, or null if there is no frame yet. */
function sampler(picture: HTMLVideoElement) {
  const surface = h('canvas', { width: SAMPLE, height: SAMPLE });
  const pen = surface.getContext('2d', { willReadFrequently: true });
  return () => {
    if (!pen || !picture.videoWidth) return null;
    const { x, y, side } = sampleSquare(picture.videoWidth, picture.videoHeight);
    pen.drawImage(picture, x, y, side, side, 0, 0, SAMPLE, SAMPLE);
    return averageColour(pen.getImageData(0, 0, SAMPLE, SAMPLE).data);
  };
}

/** TypeScript's DOM types lack the white balance capabilities and settings of a track. */
interface CanBalance {
  whiteBalanceMode?: string[];
  colorTemperature?: { min: number; max: number };
}
interface Balance {
  whiteBalanceMode?: string;
  colorTemperature?: number;
}

/** Locks the white balance if the camera supports it. Resolves to the locked temperature in kelvin, or to null. */
async function lockWhiteBalance(track: MediaStreamTrack | undefined): Promise<number | null> {
  try {
    const can = track?.getCapabilities() as CanBalance | undefined;
    if (!track || !can?.colorTemperature || !can.whiteBalanceMode?.includes('manual')) return null;
    const wanted: Balance = {
      whiteBalanceMode: 'manual',
      colorTemperature: lockKelvin(can.colorTemperature),
    };
    await track.applyConstraints({ advanced: [wanted as MediaTrackConstraintSet] });
    // Read the settings back: some cameras accept the constraints but stay on automatic white balance.
    const { whiteBalanceMode, colorTemperature } = track.getSettings() as Balance;
    return (whiteBalanceMode === 'manual' && colorTemperature) || null;
  } catch {
    // Carry on unlocked. The note tells the user that the reading is approximate.
    return null;
  }
}
