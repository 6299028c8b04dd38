/** The phone's orientation sensor, read for as long as something needs it. */
import type { OrientationReading } from './orientation';

const SOON = 2000;

interface Watch {
  /** Ends the reading. */
  signal: AbortSignal;
  /** Told every reading, many times a second. Gives whether it held what is needed. */
  hear: (reading: OrientationReading) => boolean;
  /** Told once, when nothing of use came within two seconds, with a sentence for the person. */
  tell: (problem: string) => void;
  /** That sentence for a device that has no such sensor. */
  missing: string;
}

/** Some phones ask the person first. Settles once that is answered; an answer that comes too late starts nothing. */
export async function watchOrientation({ signal, hear, tell, missing }: Watch): Promise<void> {
  const refused = !(await isAllowed());
  if (signal.aborted) return;
  let heard = false;
  const listen = (event: DeviceOrientationEvent): void => {
    if (hear(event)) heard = true;
  };
  // Refused or not: some answer so without having asked, and send readings all the same.
  addEventListener('deviceorientationabsolute', listen, { signal });
  addEventListener('deviceorientation', listen, { signal });
  setTimeout(() => {
    if (heard || signal.aborted) return;
    tell(
      refused
        ? 'Motion access was refused. Allow “motion & orientation” for this site in the browser settings, then try again.'
        : missing,
    );
  }, SOON);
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
