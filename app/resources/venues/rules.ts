/** A venue's equipment rules, and the warnings they raise for a booking's equipment. */
import { daysUntil } from '../../core/base/dates';
import type { GearItem, Permission, Venue } from '../../core/store/model';

export const PERMS = [
  ['tripods', 'Tripods & stands'],
  ['lighting', 'Film lighting'],
  ['flash', 'Flash / strobes'],
  ['haze', 'Haze / smoke'],
  ['drones', 'Drones'],
  ['generators', 'Generators'],
  ['dollies', 'Dollies & track'],
  ['audio', 'Music / PA playback'],
  ['pyro', 'Open flame / pyro'],
] as const;

type Rule = (typeof PERMS)[number][0];

export const PERM_LABEL: Record<Permission, string> = {
  allowed: 'Allowed',
  ask: 'Needs approval',
  no: 'Not allowed',
};

/** Suggestions for a venue's type, which is free text. */
export const VENUE_TYPES = [
  'Studio',
  'Office / corporate',
  'Residential',
  'Outdoor / public space',
  'Venue / event hall',
  'Hotel',
  'Warehouse / industrial',
  'Retail / restaurant',
  'Other',
];

/** Maps an equipment category, in the singular and in lower case, to the rule that applies to it. */
const CATEGORY_PERM = new Map<string, Rule>([
  ['drone', 'drones'],
  ['lighting', 'lighting'],
  ['support', 'tripods'],
  ['power', 'generators'],
]);

const categoryOf = ({ category }: GearItem): string => (category ?? '').trim().toLowerCase();

const permFor = (category: string): Rule | undefined => CATEGORY_PERM.get(category.replace(/s$/, ''));

interface VenueRule {
  key: Rule;
  label: string;
  level: Permission;
}

/** Returns the rules that a venue has set, in the order of `PERMS`. */
export const rulesOf = ({ perms = {} }: Venue): VenueRule[] =>
  PERMS.flatMap(([key, label]) => {
    const level = perms[key];
    return level && Object.hasOwn(PERM_LABEL, level) ? { key, label, level } : [];
  });

/** Returns the venue's rule that forbids the item or requires approval for it, if there is one. */
export function restrictionOn(item: GearItem, venue: Venue): VenueRule | undefined {
  const key = permFor(categoryOf(item));
  const rule = key && rulesOf(venue).find(its => its.key === key);
  return rule && rule.level !== 'allowed' ? rule : undefined;
}

interface VenueWarning {
  level: Permission;
  text: string;
}

/**
 * Returns one warning for each rule that restricts any of the items. The warning names the first such item's category.
 */
export function venueWarnings(venue: Venue, items: GearItem[]): VenueWarning[] {
  const first = new Map<string, VenueWarning>();
  for (const item of items) {
    const rule = restrictionOn(item, venue);
    if (rule && !first.has(rule.key))
      first.set(rule.key, {
        level: rule.level,
        text: `${rule.label}: ${PERM_LABEL[rule.level].toLowerCase()} at ${venue.name ?? ''} (your booking includes ${categoryOf(item)} gear)`,
      });
  }
  return [...first.values()];
}

/** Rules change, so after this many days we suggest checking them again. */
const FRESH = 180;

export const isStale = (checked: string): boolean => -daysUntil(checked) > FRESH;
