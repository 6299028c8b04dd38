/** The form of one stored record, or of a new one: the usual way to edit anything that stands in a list. */
import { uid } from '../../base/text';
import { byId, changeRecord, upsert } from '../../store/database';
import { remove } from '../../store/delete';
import type { Draft, ListName, RecordOf } from '../../store/model';
import type { Field } from './field';
import { openForm, type FormOptions } from './form';

interface RecordFormOptions<T extends object> extends Pick<
  FormOptions<T>,
  'title' | 'saveLabel' | 'validate' | 'notes'
> {
  fields: (Field<Extract<keyof T, string>> | false)[];
  /** Tidies the record about to be stored, in place. `before` is the stored one as it was, when there is one. */
  tidy?: (record: Draft<T>, before: T | undefined) => void;
  /** Once it is stored. */
  onSaved?: (id: string) => void;
  /** False for a form of a part of the record, which has no Delete button. */
  deletable?: boolean;
  /** Deletes it, where more than the record itself has to change. */
  erase?: (id: string) => void;
  /** Once it is deleted. */
  onDeleted?: () => void;
}

/**
 * Saving lays only what the person changed over the record as it is stored then. A record that isn't in its list yet is
 * added, with the values it was opened with.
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
        // It was deleted while the form was open. What was typed is not thrown away with it.
        else openRecordForm(list, { ...values, id: undefined }, { ...options, saveLabel: 'Save as new' });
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
