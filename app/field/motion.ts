/** Subscribes to the phone's orientation sensor, including the permission request on iOS. */
import type { OrientationReading } from './orientation';

const READING_TIMEOUT = 2000;

interface Watch {
  /** Aborting this signal removes the listeners. */
  signal: AbortSignal;
  /** Called for every reading, many times a second. Return true if the reading had the values you need. */
  onReading: (reading: OrientationReading) => boolean;
  /** Called once with a message for the user if no usable reading arrives within two seconds. */
  onProblem: (problem: string) => void;
  /** The message to report if the device has no such sensor. */
  missing: string;
}

/** Starts listening. Resolves after the permission prompt, if any. Does nothing if `signal` was aborted meanwhile. */
export async function watchOrientation({ signal, onReading, onProblem, missing }: Watch): Promise<void> {
  const refused = !(await isAllowed());
  if (signal.aborted) return;
  let hasReading = false;
  const listen = (event: DeviceOrientationEvent): void => {
    if (onReading(event)) hasReading = true;
  };
  // Listen even if permission was refused: some browsers report "denied" without prompting, yet send readings.
  addEventListener('deviceorientationabsolute', listen, { signal });
  addEventListener('deviceorientation', listen, { signal });
  setTimeout(() => {
    if (hasReading || signal.aborted) return;
    onProblem(
      refused
        ? 'Motion access was refused. Allow “motion & orientation” for this site in the browser settings, then try again.'
        : missing,
    );
  }, READING_TIMEOUT);
}

async function isAllowed(): Promise<boolean> {
  const sensor = globalThis.DeviceOrientationEvent as
    { requestPermission?: () => Promise<string> } | undefined;
  try {
    return !sensor?.requestPermission || (await sensor.requestPermission()) === 'granted';
  } catch {
    return false;
  }
}
