/** Ids for records that name each other before any of them is stored. */
import { uid } from '../../core/base/text';
import type { Stored } from '../../core/store/model';

export const withId = <T extends object>(record: T): T & Stored => ({ ...record, id: uid() });

/** The names are only for whoever writes the set. */
export const named = <Name extends string, T extends object>(
  records: Record<Name, T>,
): Record<Name, T & Stored> =>
  Object.fromEntries(Object.entries<T>(records).map(([name, record]) => [name, withId(record)])) as Record<
    Name,
    T & Stored
  >;
