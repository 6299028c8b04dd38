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

/** Writes an uncompressed video of one colour, and returns its path. */
function card([red, green, blue]: readonly [number, number, number]): string {
  const [width, height] = [64, 48];
  const luma = 16 + (65.481 * red + 128.553 * green + 24.966 * blue) / 255;
  const [cb, cr] = [
    128 + (-37.797 * red - 74.203 * green + 112 * blue) / 255,
    128 + (112 * red - 93.786 * green - 18.214 * blue) / 255,
  ];
  const plane = (size: number, value: number): Uint8Array => Buffer.alloc(size, Math.round(value));
  const frame = [
    text('FRAME\n'),
    plane(width * height, luma),
    plane((width * height) / 4, cb),
    plane((width * height) / 4, cr),
  ];
  const head = text(`YUV4MPEG2 W${width} H${height} F20:1 Ip A1:1 C420\n`);
  return fileOf('card.y4m', head, ...frame, ...frame);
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

/** Returns the Chromium flags for a camera that sees one colour and a microphone that hears a tone. */
export const cameraAndMicrophone = (colour: readonly [number, number, number], peak: number): string[] => [
  '--use-fake-device-for-media-stream',
  `--use-file-for-fake-video-capture=${card(colour)}`,
  `--use-file-for-fake-audio-capture=${tone(peak)}`,
];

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
