/**
 * This device's identity, and how far the clocks of linked devices are from its own. A log synced on one device runs on
 * that device's clock, so that stamps taken on two devices agree.
 */
import { onIos } from '../core/platform';
import { isObject } from '../core/base/value';
import { lsJson, lsSet } from '../core/store/device';

export interface Device {
  readonly id: string;
  readonly name: string;
}

export interface ClockOffset {
  /** That device's clock minus this one's, in ms. */
  readonly off: number;
  /** The round trip of the measurement, in ms. */
  readonly rtt: number;
  /** When it was measured, in ms on this device's clock. */
  readonly at: number;
}

const KINDS: [pattern: RegExp, kind: string][] = [
  [/iPad/, 'iPad'],
  [/iPhone/, 'iPhone'],
  [/Android/, 'Android'],
  [/Mac/, 'Mac'],
  [/Win/, 'Windows PC'],
  [/CrOS/, 'Chromebook'],
  [/Linux/, 'Linux'],
];

/** Names the device after its platform, such as "iPhone app" or "Windows PC browser". */
export function guessName(userAgent: string, ios: boolean, standalone: boolean): string {
  // An iPad presents itself as a Mac.
  const kind = KINDS.find(([pattern]) => pattern.test(userAgent))?.[1] ?? 'Device';
  return `${ios && kind === 'Mac' ? 'iPad' : kind} ${standalone ? 'app' : 'browser'}`;
}

function identity(): Device {
  const stored = lsJson('huvo-dev');
  const known = isObject(stored) && typeof stored.id === 'string' && typeof stored.name === 'string';
  const device = known
    ? (stored as unknown as Device)
    : {
        id: Math.random().toString(36).slice(2, 10),
        name: guessName(navigator.userAgent, onIos(), matchMedia('(display-mode: standalone)').matches),
      };
  lsSet('huvo-dev', JSON.stringify(device));
  return device;
}

export const me: Device = identity();

const DAY_MS = 86_400_000;

const isOffset = (value: unknown): value is ClockOffset =>
  isObject(value) && [value.off, value.rtt, value.at].every(part => typeof part === 'number');

const stored = lsJson('huvo-clock');
const offsets = new Map<string, ClockOffset>(
  Object.entries(isObject(stored) ? stored : {}).filter((entry): entry is [string, ClockOffset] =>
    isOffset(entry[1]),
  ),
);

/** Returns a device's clock offset, or undefined if none was measured in the last 24 hours. */
export function clockOffset(device: string): ClockOffset | undefined {
  const offset = offsets.get(device);
  return offset && Date.now() - offset.at < DAY_MS ? offset : undefined;
}

export function rememberClockOffset(device: string, { off, rtt }: Pick<ClockOffset, 'off' | 'rtt'>): void {
  offsets.set(device, { off, rtt, at: Date.now() });
  lsSet('huvo-clock', JSON.stringify(Object.fromEntries(offsets)));
}

/** Returns a device's clock minus this one's, in ms, or 0 if that isn't known. */
export const clockOffsetOrZero = (device: string | undefined): number =>
  device && device !== me.id ? (clockOffset(device)?.off ?? 0) : 0;

/** Returns the time on another device's clock, or this device's own time if the offset isn't known. */
export const nowOn = (device: string | undefined): number => Date.now() + clockOffsetOrZero(device);
