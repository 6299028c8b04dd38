/** Fake input for Chromium's camera, microphone and orientation sensor. */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Page } from 'playwright';
import { afterAll } from 'vitest';

let folder = '';
afterAll(() => {
  if (folder) rmSync(folder, { recursive: true });
});

function fileOf(name: string, ...parts: Uint8Array[]): string {
  folder ||= mkdtempSync(join(tmpdir(), 'zarn-signals-'));
  const path = join(folder, name);
  writeFileSync(path, Buffer.concat(parts));
  return path;
}

const text = (words: string): Uint8Array => Buffer.from(words, 'latin1');

/** Writes an uncompressed video of a still picture, and returns its path. The colour planes have half its size. */
function stillVideo(width: number, luma: Uint8Array, cb: number, cr: number): string {
  const head = text(`YUV4MPEG2 W${width} H${luma.length / width} F20:1 Ip A1:1 C420\n`);
  const [blue, red] = [cb, cr].map(value => Buffer.alloc(luma.length / 4, Math.round(value))) as [
    Buffer,
    Buffer,
  ];
  const frame = [text('FRAME\n'), luma, blue, red];
  return fileOf(`still-${width}.y4m`, head, ...frame, ...frame);
}

function colourCard([red, green, blue]: readonly [number, number, number]): string {
  const luma = 16 + (65.481 * red + 128.553 * green + 24.966 * blue) / 255;
  const cb = 128 + (-37.797 * red - 74.203 * green + 112 * blue) / 255;
  const cr = 128 + (112 * red - 93.786 * green - 18.214 * blue) / 255;
  return stillVideo(64, Buffer.alloc(64 * 48, Math.round(luma)), cb, cr);
}

/** Writes one second of a tone, which Chromium loops. `peak` is a fraction of full scale. */
function tone(peak: number): string {
  const rate = 48_000;
  const samples = Int16Array.from({ length: rate }, (_, at) =>
    Math.round(peak * 32_767 * Math.sin((2 * Math.PI * 1000 * at) / rate)),
  );
  const head = Buffer.alloc(44);
  head.write('RIFF    WAVEfmt ', 'latin1');
  head.writeUInt32LE(36 + samples.byteLength, 4);
  head.writeUInt32LE(16, 16);
  head.writeUInt16LE(1, 20);
  head.writeUInt16LE(1, 22);
  head.writeUInt32LE(rate, 24);
  head.writeUInt32LE(2 * rate, 28);
  head.writeUInt16LE(2, 32);
  head.writeUInt16LE(16, 34);
  head.write('data', 36, 'latin1');
  head.writeUInt32LE(samples.byteLength, 40);
  return fileOf('tone.wav', head, new Uint8Array(samples.buffer));
}

const cameraSeeing = (video: string): string[] => [
  '--use-fake-device-for-media-stream',
  `--use-file-for-fake-video-capture=${video}`,
];

/** Returns the Chromium flags for a camera that sees one colour and a microphone that hears a tone. */
export const cameraAndMicrophone = (colour: readonly [number, number, number], peak: number): string[] => [
  ...cameraSeeing(colourCard(colour)),
  `--use-file-for-fake-audio-capture=${tone(peak)}`,
];

/** Returns the Chromium flags for a camera that sees a grey picture. Its sides must be even. */
export const cameraShowing = (width: number, greys: Uint8Array): string[] =>
  cameraSeeing(stillVideo(width, greys, 128, 128));

/** The permissions that the orientation sensor needs. */
export const SENSORS = ['accelerometer', 'gyroscope', 'magnetometer'];

/** Points the rear camera by heading (from magnetic north), pitch (above level) and roll, all in degrees. */
export async function holdDevice(
  page: Page,
): Promise<(heading: number, pitch: number, roll?: number) => Promise<void>> {
  const tools = await page.context().newCDPSession(page);
  const type = 'absolute-orientation';
  await tools.send('Emulation.setSensorOverrideEnabled', { enabled: true, type });
  return async (heading, pitch, roll = 0) => {
    const half = (degrees: number): [number, number] => {
      const angle = (degrees * Math.PI) / 360;
      return [Math.sin(angle), Math.cos(angle)];
    };
    // Compose three rotations: the heading, the pitch from lying flat, then the roll.
    const [[sz, cz], [sx, cx], [sr, cr]] = [half(-heading), half(90 + pitch), half(roll)];
    const [w, x, y, z] = [cz * cx, cz * sx, sz * sx, sz * cx];
    await tools.send('Emulation.setSensorOverrideReadings', {
      type,
      reading: {
        quaternion: { w: w * cr - z * sr, x: x * cr + y * sr, y: y * cr - x * sr, z: z * cr + w * sr },
      },
    });
  };
}
