/** Brings the running clock onto every page. The strip itself is fetched once a shift runs. */
import { notifications } from '../../core/native';
import { subscribe } from '../../core/store/database';
import { onUse } from '../../core/ui/load';
import { running } from '../hours/clocking';
import './presses';

const strip = onUse('the running clock', () => import('./clock-strip'));

export function initClockBar(holder: HTMLElement): void {
  let stop: (() => void) | null = null;
  const look = async (): Promise<void> => {
    // The phone may still hold notices of a break that was ended elsewhere: the strip takes them back.
    if (!running() && !notifications.available()) return;
    const part = await strip();
    if (!part || !stop) return;
    stop();
    stop = null;
    part.startStrip(holder);
  };
  stop = subscribe(() => void look());
  void look();
}
