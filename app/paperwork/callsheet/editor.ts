/** The life of a call sheet draft: started, saved in the background, then committed or cancelled. */
import { editedNow } from '../../bookings/edited-now';
import { same } from '../../core/store/compare';
import { byId, changeRecord } from '../../core/store/database';
import { draftOf, type Booking, type Draft, type ScheduleLine } from '../../core/store/model';
import { current } from '../../core/store/queries';
import { keepLostText } from '../../core/ui/lost-text';
import { toast } from '../../core/ui/messages';
import { replayEdits, type EditedParts } from './edits';
import { commitDraft, openEditor, setOpenEditor } from './open-draft';
import { isFilled, sheetOf, type FullCallSheet } from './stored-sheet';

export function startEdit(booking: Booking): void {
  commitDraft();
  setOpenEditor(new Editor(current(booking)));
}

export const cancelEdit = (): void => openEditor()?.cancel();

export class Editor {
  readonly bookingId: string;
  /** The draft, which the inputs write into. */
  readonly cs: FullCallSheet;
  readonly crewCall: Record<string, string>;
  private touched = false;
  /** The draft as it was when editing began, or at the last save. */
  private base: EditedParts;
  /** What was stored before and after each save, so that Cancel can undo them. */
  private readonly saves: { before: EditedParts; after: EditedParts }[] = [];

  constructor(booking: Booking) {
    this.bookingId = booking.id;
    this.cs = sheetOf(booking);
    this.crewCall = { ...booking.crewCall };
    this.base = this.snapshot();
  }

  readonly touch = (): void => void (this.touched = true);

  /** Returns whether the draft had changes. */
  commit(): boolean {
    setOpenEditor(null);
    const changed = this.hasChanges();
    if (changed && this.save()) toast(`Call sheet saved (v${this.cs.version})`);
    else if (changed) keepLostText(typedText(this.base, this.snapshot()), 'Call sheet');
    return changed;
  }

  saveInBackground(): void {
    if (this.hasChanges() && byId('bookings', this.bookingId)) this.save();
  }

  cancel(): void {
    setOpenEditor(null);
    if (!this.saves.length || !byId('bookings', this.bookingId)) return;
    changeRecord('bookings', this.bookingId, stored => {
      // Go back to before each save, and replay on that whatever others have changed since.
      for (const { before, after } of this.saves.toReversed())
        write(stored, replayEdits(before, after, stored));
    });
  }

  /** Typing something and taking it back is no change: it must not turn a sent sheet into a changed one. */
  private hasChanges(): boolean {
    return this.touched && !same(this.base, this.snapshot());
  }

  private save(): boolean {
    return changeRecord('bookings', this.bookingId, stored => {
      const before = editedParts(stored);
      const { callSheet, crewCall } = replayEdits(before, this.base, this.snapshot());
      const version = sheetOf(stored).version + 1;
      write(stored, { callSheet: { ...callSheet, version, editedAt: editedNow(callSheet) }, crewCall });
      this.saves.push({ before, after: editedParts(stored) });
      this.cs.version = version;
      this.base = this.snapshot();
      this.touched = false;
    });
  }

  /** A copy of the draft without blank schedule lines and blank call times. */
  private snapshot(): EditedParts {
    return structuredClone({
      callSheet: { ...this.cs, schedule: this.cs.schedule.filter(isFilled) },
      crewCall: Object.fromEntries(Object.entries(this.crewCall).filter(([, time]) => time)),
    });
  }
}

/** Returns the texts that differ between two copies of a draft, one on each line. */
function typedText({ callSheet: from = {}, crewCall: fromCalls = {} }: EditedParts, to: EditedParts): string {
  const { schedule = [], ...fields } = to.callSheet ?? {};
  const before = new Set<unknown>([
    ...Object.values(from),
    ...Object.values(fromCalls),
    ...(from.schedule ?? []).map(lineText),
  ]);
  return [...Object.values(fields), ...Object.values(to.crewCall ?? {}), ...schedule.map(lineText)]
    .filter(text => typeof text === 'string' && !before.has(text))
    .join('\n');
}

const lineText = ({ date, time, item }: ScheduleLine): string => [date, time, item].filter(Boolean).join(' ');

const editedParts = ({ callSheet, crewCall }: Booking): EditedParts => draftOf({ callSheet, crewCall });

function write(stored: Draft<Booking>, { callSheet, crewCall }: EditedParts): void {
  if (callSheet) stored.callSheet = draftOf(callSheet);
  else delete stored.callSheet;
  if (crewCall) stored.crewCall = { ...crewCall };
  else delete stored.crewCall;
}
