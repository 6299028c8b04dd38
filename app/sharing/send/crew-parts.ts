/** The optional parts of a crew link, and the user's last choice of them on this device. */
import { isObject } from '../../core/base/value';
import { lsJson, lsSet } from '../../core/store/device';

export const PARTS = [
  { key: 'client', label: 'Client name', on: true },
  { key: 'crew', label: 'Crew: names, roles, call times, phone numbers and email addresses', on: true },
  // Off by default, because these are the client's details and not the crew's.
  { key: 'contacts', label: 'Client contacts and who is on set', on: false },
  { key: 'scenes', label: 'Scenes from the stripboard, by day (no notes)', on: true },
  { key: 'shots', label: 'Shot list', on: true },
  { key: 'kit', label: 'Equipment list (no values)', on: true },
  { key: 'deliverables', label: 'Deliverables and due dates', on: true },
  { key: 'rules', label: 'Venue rules', on: true },
  { key: 'notes', label: 'Call sheet instructions', on: true },
] as const;

export type CrewLinkParts = Record<(typeof PARTS)[number]['key'], boolean>;

export function savedLinkParts(): CrewLinkParts {
  const saved = lsJson('huvo-crew-share');
  return Object.fromEntries(
    PARTS.map(({ key, on }) => [key, isObject(saved) && typeof saved[key] === 'boolean' ? saved[key] : on]),
  ) as CrewLinkParts;
}

/** A refused write is ignored: the open sheet keeps its own copy. */
export const saveLinkParts = (parts: CrewLinkParts): void =>
  void lsSet('huvo-crew-share', JSON.stringify(parts));
