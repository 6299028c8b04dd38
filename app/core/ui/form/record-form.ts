/** Opens the form for a stored or new record. This is the usual way to edit anything in one of the store's lists. */
import { uid } from '../../base/text';
import { byId, changeRecord, upsert } from '../../store/database';
import { remove } from '../../store/delete';
import type { Draft, ListName, RecordOf } from '../../store/model';
import type { Field } from './field';
import { openForm, type FormOptions } from './form';

interface RecordFormOptions<T extends object> extends Pick<
  FormOptions<T>,
  'title' | 'saveLabel' | 'unsaved' | 'validate' | 'notes'
> {
  fields: (Field<Extract<keyof T, string>> | false)[];
  /** Adjusts the record in place before it is stored. `before` is the previously stored version, if any. */
  tidy?: (record: Draft<T>, before: T | undefined) => void;
  /** Called after the record is stored. */
  onSaved?: (id: string) => void;
  /** Set to false to hide the Delete button, for a form that edits only part of the record. */
  deletable?: boolean;
  /** Replaces the default deletion, for records whose removal must change other records too. */
  erase?: (id: string) => void;
  /** Called after the record is deleted. */
  onDeleted?: () => void;
}

/**
 * Saving applies only the user's changes to the record as it is stored at that moment. A record that isn't in its
 * list yet is added, including the values that the form was opened with.
 */
export function openRecordForm<Name extends ListName>(
  list: Name,
  record: Partial<RecordOf<Name>>,
  options: RecordFormOptions<RecordOf<Name>>,
): void {
  const { tidy, onSaved, deletable = true, erase, onDeleted, ...form } = options;
  type T = RecordOf<Name>;
  const { id } = record;
  const stored = !!byId(list, id);
  openForm<T>({
    ...form,
    values: record,
    onSave(values, lay) {
      if (stored && id) {
        const saved = changeRecord(list, id, now => {
          const before = { ...now } as T;
          lay(now as T);
          tidy?.(now, before);
        });
        if (saved) onSaved?.(id);
        // The record was deleted while the form was open. Reopen the form, so that the typed text isn't lost.
        else {
          const again = { ...options, saveLabel: 'Save as new', unsaved: true };
          openRecordForm(list, { ...values, id: undefined }, again);
        }
        return;
      }
      const added = { ...values, id: id || uid() };
      tidy?.(added as Draft<T>, undefined);
      upsert(list, added);
      onSaved?.(added.id);
    },
    onDelete:
      stored && id && deletable
        ? () => {
            if (erase) erase(id);
            else remove(list, id);
            onDeleted?.();
          }
        : undefined,
  });
}
