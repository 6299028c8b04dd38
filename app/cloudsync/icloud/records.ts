/** Records in the app's own zone of the user's private CloudKit database. */
import { UnreadCopy } from '../adapter';
import { asObject, objectsIn, asText, type Json } from '../signin/http';
import { CloudKitError, errorCode } from './errors';
import { ckRequest } from './request';

/** A record's field values by name. */
export type RecordFields = Record<string, unknown>;

interface Operation {
  operationType: 'create' | 'replace' | 'forceReplace' | 'forceDelete';
  record: Json;
}

const CK_ZONE = { zoneName: 'Zarn' };
const CK_TYPE = 'ZarnFile';
const NO_ZONE = 'ZONE_NOT_FOUND';

/** Creates the zone, or deletes it with everything in it. It is not an error if that was already done. */
export async function ckZone(operationType: 'create' | 'delete'): Promise<void> {
  const body = { operations: [{ operationType, zone: { zoneID: CK_ZONE } }] };
  const [zone = {}] = objectsIn((await ckRequest('private', 'zones/modify', { body })).zones);
  if (!['', NO_ZONE, 'EXISTS'].includes(errorCode(zone))) throw new CloudKitError(zone);
}

/**
 * Returns a record's fields, and its version as `recordChangeTag`. Returns null if the record, or the whole zone, doesn't
 * exist.
 */
export async function ckLookup(recordName: string, desiredKeys?: string[]): Promise<RecordFields | null> {
  const [record] = await requestRecords('records/lookup', { records: [{ recordName }], desiredKeys });
  if (!record || ['NOT_FOUND', 'UNKNOWN_ITEM', NO_ZONE].includes(errorCode(record))) return null;
  if (errorCode(record)) throw new CloudKitError(record);
  const { fields, recordChangeTag } = record;
  return { ...mapValues(asObject(fields), field => asObject(field).value), recordChangeTag };
}

/**
 * Writes a record and returns its new `recordChangeTag`.
 * @param version replaces only the record with this tag; null only creates one. Throws `UnreadCopy` otherwise.
 */
export async function replaceRecord(
  recordName: string,
  fields: RecordFields,
  version?: string | null,
): Promise<string> {
  const record = { recordName, recordType: CK_TYPE, fields: mapValues(fields, value => ({ value })) };
  const operation: Operation = version
    ? { operationType: 'replace', record: { ...record, recordChangeTag: version } }
    : { operationType: version === null ? 'create' : 'forceReplace', record };
  try {
    const [saved] = await ckModify([operation]);
    return asText(saved?.recordChangeTag);
  } catch (error) {
    if (version !== undefined && error instanceof CloudKitError && OUTDATED.has(error.code))
      throw new UnreadCopy();
    throw error;
  }
}

/** CloudKit's errors for a record that was changed, created or deleted since it was looked up. */
const OUTDATED = new Set(['CONFLICT', 'EXISTS', 'NOT_FOUND']);

export async function deleteRecords(names: string[]): Promise<void> {
  await ckModify(names.map(recordName => ({ operationType: 'forceDelete', record: { recordName } })));
}

/** The first save finds no zone: it creates the zone and retries once. */
async function ckModify(operations: Operation[], mayRetry = true): Promise<Json[]> {
  const records = await requestRecords('records/modify', { operations });
  if (mayRetry && records.some(record => errorCode(record) === NO_ZONE)) {
    await ckZone('create');
    return ckModify(operations, false);
  }
  const harmless = operations[0]?.operationType === 'forceDelete' ? ['', 'NOT_FOUND'] : [''];
  const failed = records.find(record => !harmless.includes(errorCode(record)));
  if (failed) throw new CloudKitError(failed);
  return records;
}

/** CloudKit reports a missing zone either for the whole request or per record. This always returns it per record. */
async function requestRecords(operation: string, body: Json): Promise<Json[]> {
  try {
    const { records } = await ckRequest('private', operation, { body: { zoneID: CK_ZONE, ...body } });
    // A response without records, such as a proxy's error page, must not count as "not found" or "saved".
    if (!Array.isArray(records)) throw new CloudKitError({ serverErrorCode: 'SERVICE_UNAVAILABLE' });
    return objectsIn(records);
  } catch (error) {
    if (error instanceof CloudKitError && error.code === NO_ZONE) return [{ serverErrorCode: NO_ZONE }];
    throw error;
  }
}

const mapValues = (object: Json, map: (value: unknown) => unknown): Json =>
  Object.fromEntries(Object.entries(object).map(([name, value]) => [name, map(value)]));
