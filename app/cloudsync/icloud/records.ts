/** Records in the app's own zone of the user's private CloudKit database. */
import { asObject, asObjects, type Json } from '../signin/http';
import { CloudKitError, errorCode } from './errors';
import { ckRequest } from './request';

/** A record's field values by name. */
export type Fields = Record<string, unknown>;

interface Operation {
  operationType: 'forceReplace' | 'forceDelete';
  record: Json;
}

const CK_ZONE = { zoneName: 'Zarn' };
const CK_TYPE = 'ZarnFile';
const NO_ZONE = 'ZONE_NOT_FOUND';

/** Creates the zone, or deletes it with everything in it. It is not an error if that was already done. */
export async function ckZone(operationType: 'create' | 'delete'): Promise<void> {
  const body = { operations: [{ operationType, zone: { zoneID: CK_ZONE } }] };
  const [zone = {}] = asObjects((await ckRequest('private', 'zones/modify', { body })).zones);
  if (!['', NO_ZONE, 'EXISTS'].includes(errorCode(zone))) throw new CloudKitError(zone);
}

/** Returns null if the record, or the whole zone, doesn't exist. */
export async function ckLookup(recordName: string, desiredKeys?: string[]): Promise<Fields | null> {
  const [record] = await requestRecords('records/lookup', { records: [{ recordName }], desiredKeys });
  if (!record || ['NOT_FOUND', 'UNKNOWN_ITEM', NO_ZONE].includes(errorCode(record))) return null;
  if (errorCode(record)) throw new CloudKitError(record);
  return mapValues(asObject(record.fields), field => asObject(field).value);
}

export function replaceRecord(recordName: string, fields: Fields): Promise<void> {
  const record = { recordName, recordType: CK_TYPE, fields: mapValues(fields, value => ({ value })) };
  return ckModify([{ operationType: 'forceReplace', record }]);
}

export const deleteRecords = (names: string[]): Promise<void> =>
  ckModify(names.map(recordName => ({ operationType: 'forceDelete', record: { recordName } })));

/** The first save finds no zone: it creates the zone and retries once. */
async function ckModify(operations: Operation[], mayRetry = true): Promise<void> {
  const records = await requestRecords('records/modify', { operations });
  if (mayRetry && records.some(record => errorCode(record) === NO_ZONE)) {
    await ckZone('create');
    return ckModify(operations, false);
  }
  const harmless = operations[0]?.operationType === 'forceDelete' ? ['', 'NOT_FOUND'] : [''];
  const failed = records.find(record => !harmless.includes(errorCode(record)));
  if (failed) throw new CloudKitError(failed);
}

/** CloudKit reports a missing zone either for the whole request or per record. This always returns it per record. */
async function requestRecords(operation: string, body: Json): Promise<Json[]> {
  try {
    const { records } = await ckRequest('private', operation, { body: { zoneID: CK_ZONE, ...body } });
    // A response without records, such as a proxy's error page, must not count as "not found" or "saved".
    if (!Array.isArray(records)) throw new CloudKitError({ serverErrorCode: 'SERVICE_UNAVAILABLE' });
    return asObjects(records);
  } catch (error) {
    if (error instanceof CloudKitError && error.code === NO_ZONE) return [{ serverErrorCode: NO_ZONE }];
    throw error;
  }
}

const mapValues = (object: Json, map: (value: unknown) => unknown): Json =>
  Object.fromEntries(Object.entries(object).map(([name, value]) => [name, map(value)]));
