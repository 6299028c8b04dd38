/** Stands in for Apple's sign-in page and CloudKit web services, which tests can't reach: one Apple ID's private database. */
import { CLOUDKIT_API } from '../../app/core/settings';
import { bodyOf, consentPage, demand, json, newId, only, queryOf, routeOf, Versions } from './http';
import { UnknownRequest, type Call, type Reply, type Service } from './network';

export const CLOUDKIT_APP = { container: 'iCloud.example.zarn', apiToken: 'stand-in-api-token' };

type Json = Record<string, unknown>;
type Zone = Map<string, Json>;

/**
 * Both lookups and changes ask for a tag by record name and the stored fields, so a tag from one
 * reply can be checked in a later request. The zone isn't part of the key.
 */
const changeTags = new Versions();

const APPLE_ID = 'https://idmsa.apple.example';
const DATABASES = `${CLOUDKIT_API}/database/1/${CLOUDKIT_APP.container}/production/`;
const MAX_RECORD_BYTES = 1_000_000;
/**
 * The `typeof` result that each field's value must have. A name that isn't listed gives undefined,
 * which no `typeof` result equals, so unknown fields are refused too.
 */
const FIELD_TYPES: Json = { text: 'string', parts: 'number', gen: 'string' };

const FAILURES = new Map([
  [401, 'AUTHENTICATION_FAILED'],
  [404, 'NOT_FOUND'],
  [409, 'CONFLICT'],
  [429, 'THROTTLED'],
]);

export class CloudKit implements Service {
  readonly origins = [CLOUDKIT_API, APPLE_ID];
  /** The fields of each record, by zone name and record name. */
  readonly zones = new Map<string, Zone>();
  /**
   * Sessions that haven't been used yet. `issueSession` adds them, and `answer` removes each one
   * as it accepts it.
   */
  readonly #sessions = new Set<string>();
  readonly #returnTo: string;

  /** @param returnTo the address that the API token's sign-in redirects to */
  constructor(returnTo: string) {
    this.#returnTo = returnTo;
  }

  /** Ends every sign-in, as Apple does after two weeks. */
  revoke(): void {
    this.#sessions.clear();
  }

  failure(status: number): Reply {
    return json(status, { serverErrorCode: FAILURES.get(status) ?? 'SERVICE_UNAVAILABLE' });
  }

  /**
   * The sign-in comes first because its address lies outside the database prefix and it carries no
   * token. After that, the API token is checked before the session, so a wrong API token doesn't
   * use up a session.
   */
  answer(call: Call): Reply {
    if (routeOf(call) === `GET ${APPLE_ID}/signin`)
      return consentPage(this.#returnTo, { ckWebAuthToken: this.issueSession() }, {});
    demand(call.url.startsWith(DATABASES), 'unknown container or environment');
    const { ckAPIToken, ckWebAuthToken = '' } = only(queryOf(call), ['ckAPIToken'], ['ckWebAuthToken']);
    if (ckAPIToken !== CLOUDKIT_APP.apiToken) return this.failure(401);
    // A session is good for one request. The reply carries the next one.
    if (!this.#sessions.delete(ckWebAuthToken))
      return json(421, { serverErrorCode: 'AUTHENTICATION_REQUIRED', redirectURL: `${APPLE_ID}/signin` });
    // The operation runs before the next session is issued. If it throws, the old session is
    // already spent and no new one exists.
    return json(200, this.#operation(call), { 'x-apple-cloudkit-web-auth-token': this.issueSession() });
  }

  /** Tests that skip the sign-in call this too. Real sessions contain these characters, which break careless encoding. */
  issueSession(): string {
    const session = `${newId('session')}+/=`;
    this.#sessions.add(session);
    return session;
  }

  #operation(call: Call): Json {
    // Leaves the method and the path within the database, such as "POST private/records/lookup".
    const route = routeOf(call).replace(DATABASES, '');
    // Answered before the body is read, because this GET request has none to parse.
    if (route === 'GET public/users/caller') return { userRecordName: '_dana' };
    const body = bodyOf(call, 'text/plain');
    switch (route) {
      case 'POST private/zones/modify':
        return { zones: listIn(only(body, ['operations']).operations).map(each => this.#modifyZone(each)) };
      case 'POST private/records/lookup': {
        const { zoneID, records, desiredKeys } = only(body, ['zoneID', 'records'], ['desiredKeys']);
        // An unknown zone doesn't fail the request. It stays undefined, and `lookUp` reports it
        // for each record.
        const zone = this.zones.get(zoneNameIn(zoneID));
        return { records: listIn(records).map(record => lookUp(zone, record, desiredKeys)) };
      }
      case 'POST private/records/modify': {
        const { zoneID, operations } = only(body, ['zoneID', 'operations']);
        const zone = this.zones.get(zoneNameIn(zoneID));
        // Operations run in list order, and each sees what the earlier ones stored. One that
        // returns an error doesn't undo the others, so callers must look at every entry even
        // though the status is 200.
        return { records: listIn(operations).map(operation => modifyRecord(zone, operation)) };
      }
      default:
        throw new UnknownRequest('no such operation');
    }
  }

  /**
   * Deleting a zone drops its records with it, since they live in the zone's map.
   */
  #modifyZone(operation: Json): Json {
    const { operationType, zone } = only(operation, ['operationType', 'zone']);
    const { zoneID } = only(zone as Json, ['zoneID']);
    const name = zoneNameIn(zoneID);
    if (operationType === 'delete')
      return this.zones.delete(name)
        ? { zoneID, deleted: true }
        : { zoneID, serverErrorCode: 'ZONE_NOT_FOUND' };
    demand(operationType === 'create', 'unknown operationType');
    // Without this check, creating a zone twice would replace its records with an empty map.
    if (this.zones.has(name)) return { zoneID, serverErrorCode: 'EXISTS' };
    this.zones.set(name, new Map());
    return { zoneID };
  }
}

function lookUp(zone: Zone | undefined, record: Json, desiredKeys: unknown): Json {
  const recordName = recordNameIn(only(record, ['recordName']));
  const stored = zone?.get(recordName);
  if (!stored) return { recordName, serverErrorCode: zone ? 'NOT_FOUND' : 'ZONE_NOT_FOUND' };
  // Without a list of keys, all fields are returned. With ["gen"], a record that holds text, parts
  // and gen returns only gen.
  const fields = Object.entries(stored).filter(
    ([key]) => !Array.isArray(desiredKeys) || desiredKeys.includes(key),
  );
  // Takes the whole stored record, not the filtered fields, so the choice of keys can't affect the
  // tag.
  const recordChangeTag = changeTags.of(recordName, stored);
  return { recordName, recordType: 'ZarnFile', recordChangeTag, fields: Object.fromEntries(fields) };
}

/**
 * Expected failures are returned as entries in the reply, while malformed input goes to `demand`.
 * Nothing is stored until every field has passed.
 */
function modifyRecord(zone: Zone | undefined, operation: Json): Json {
  const { operationType, record } = only(operation, ['operationType', 'record']);
  const recordName = recordNameIn(record as Json);
  if (!zone) return { recordName, serverErrorCode: 'ZONE_NOT_FOUND' };
  // Handled before the stricter check below, because a deletion may come without a type and
  // fields. It needs no change tag.
  if (operationType === 'forceDelete')
    return zone.delete(recordName)
      ? { recordName, deleted: true }
      : { recordName, serverErrorCode: 'NOT_FOUND' };

  const { recordType, fields, recordChangeTag } = only(
    record as Json,
    ['recordName', 'recordType', 'fields'],
    ['recordChangeTag'],
  );
  const stored = zone.get(recordName);
  if (operationType === 'create' && stored) return { recordName, serverErrorCode: 'EXISTS' };
  if (operationType === 'replace') {
    demand(recordChangeTag, 'a replacement needs the recordChangeTag');
    if (!stored) return { recordName, serverErrorCode: 'NOT_FOUND' };
    // A writer must prove that it has seen the stored version. With any other tag it gets CONFLICT
    // and the record stays as it was. Only "forceReplace" skips this, and it also works when no
    // record exists.
    if (recordChangeTag !== changeTags.of(recordName, stored))
      return { recordName, serverErrorCode: 'CONFLICT' };
  } else demand(['create', 'forceReplace'].includes(String(operationType)), 'unknown operationType');
  demand(recordType === 'ZarnFile', 'unknown record type');
  for (const [name, field] of Object.entries(fields as Record<string, Json>)) {
    const { value } = only(field, ['value']);
    demand(typeof value === FIELD_TYPES[name], `the schema has no such field "${name}"`);
    if (typeof value !== 'string') continue;
    // With the "u" flag, a complete surrogate pair counts as one character and passes. Only an
    // unpaired half matches, as when text is cut in the middle of an emoji.
    demand(!/\p{Surrogate}/u.test(value), 'a string holds half a character');
    // The limit counts UTF-8 bytes, for each string on its own. 600,000 letters "é" take 1,200,000
    // bytes and are refused, though the string's length is below the limit.
    if (new TextEncoder().encode(value).length > MAX_RECORD_BYTES)
      return { recordName, serverErrorCode: 'LIMIT_EXCEEDED' };
  }
  // Replaces the whole record without merging, so fields that the request leaves out are gone.
  zone.set(recordName, fields as Json);
  return { recordName, recordChangeTag: changeTags.of(recordName, fields) };
}

/**
 * An empty list is refused as well, because its length of 0 is falsy.
 */
function listIn(value: unknown): Json[] {
  demand(Array.isArray(value) && value.length, 'expected a list with entries');
  return value as Json[];
}

const zoneNameIn = (zoneID: unknown): string => String(only(zoneID as Json, ['zoneName']).zoneName);

/**
 * Allows 1 to 255 printable ASCII characters without spaces.
 */
function recordNameIn({ recordName }: Json): string {
  demand(typeof recordName === 'string' && /^[!-~]{1,255}$/.test(recordName), 'invalid record name');
  return recordName;
}
