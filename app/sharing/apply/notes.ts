/** The block that a crew link writes into a booking's notes: the producer's equipment, and values that fit no field. */
import { groupBy } from '../../core/base/text';
import type { Booking, BookingShared } from '../../core/store/model';
import type { CrewDocument } from '../documents/crew';

interface MergedNotes {
  notes: string;
  mark: Pick<BookingShared, 'note' | 'kitNote'>;
}

/** The earlier block is replaced only while the notes still contain it unchanged. Otherwise the new one is appended. */
export function mergeNotes(
  { kit }: CrewDocument,
  extras: string[],
  booking: Booking | undefined,
): MergedNotes {
  const current = booking?.notes ?? '';
  const { note: earlier = '', kitNote: earlierKit } = booking?.shared ?? {};
  const held = earlier !== '' && current.includes(earlier);
  // An older mark doesn't say which lines of its block are equipment, so they can't be carried into a new block.
  if (held && !kit.length && earlierKit === undefined) return { notes: current, mark: { note: earlier } };

  const kitNote = kit.length ? equipmentNote(kit) : (earlierKit ?? '');
  const note = [kitNote, ...extras].filter(Boolean).join('\n');
  const mark = { note, kitNote };
  // A replacement string would have "$&" in an item's name expanded.
  if (held) return { notes: current.replace(earlier, () => note).trim(), mark };
  return { notes: current.includes(note) ? current : [current, note].filter(Boolean).join('\n\n'), mark };
}

function equipmentNote(kit: CrewDocument['kit']): string {
  const lines = [...groupBy(kit, ({ cat }) => cat || 'Other')].map(
    ([category, items]) =>
      `${category}: ${items.map(({ name, qty }) => (qty > 1 ? `${name} ×${qty}` : name)).join(', ')}`,
  );
  // The notes are trimmed when saved, and must still contain the block afterwards.
  return ['Equipment on this shoot (from the shared booking):', ...lines].join('\n').trim();
}
