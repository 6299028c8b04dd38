/** What venues allow: the rules, and how they meet the equipment of a booking. */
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

/** Suggestions: the type stays free text. */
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

/** Which rule equipment falls under, by its category in the singular. */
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

/** The rules that a venue sets, in their order. */
export const rulesOf = ({ perms = {} }: Venue): VenueRule[] =>
  PERMS.flatMap(([key, label]) => {
    const level = perms[key];
    return level && Object.hasOwn(PERM_LABEL, level) ? { key, label, level } : [];
  });

/** The rule that keeps an item out of a venue, or needs asking about, if there is one. */
export function restrictionOn(item: GearItem, venue: Venue): VenueRule | undefined {
  const key = permFor(categoryOf(item));
  const rule = key && rulesOf(venue).find(its => its.key === key);
  return rule && rule.level !== 'allowed' ? rule : undefined;
}

interface VenueWarning {
  level: Permission;
  text: string;
}

/** What a booking's equipment meets at its venue: each rule once, for the first item that falls under it. */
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

/** Rules change: after so many days they are worth asking about again. */
const FRESH = 180;

export const isStale = (checked: string): boolean => -daysUntil(checked) > FRESH;
