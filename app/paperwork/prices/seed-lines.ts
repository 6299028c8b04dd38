/** Turns the typical rates of a region into price list lines, and relates stored lines back to those rates. */
import { uid } from '../../core/base/text';
import type { PriceLine } from '../../core/store/model';
import { RATES, type RateKey, type RateRange, type Region } from './rates';

export const REGION_NAMES: Record<Region, string> = {
  us: 'United States',
  ca: 'Canada',
  uk: 'United Kingdom',
  eu: 'Euro countries',
  au: 'Australia',
};

export const CATEGORIES = [
  { name: 'Shooting', icon: '🎥', onShootDays: true },
  { name: 'Crew', icon: '👥', onShootDays: true },
  { name: 'Equipment', icon: '🧰', onShootDays: true },
  { name: 'Pre-production', icon: '📋' },
  { name: 'Post-production', icon: '✂️' },
  { name: 'Licences', icon: '🎵' },
  { name: 'Travel', icon: '🚗' },
  { name: 'Extras', icon: '➕' },
  { name: 'Packages', icon: '🎁' },
] as const;

/**
 * Descriptions are worded for the client, who reads them on the quote. The filming days state their hours, so that a
 * client can't stretch a half day into a full one.
 */
const LINES: Record<RateKey, [cat: (typeof CATEGORIES)[number]['name'], desc: string, unit: string]> = {
  shoot_day: ['Shooting', 'Filming, full day (up to 10 hours)', 'day'],
  shoot_half: ['Shooting', 'Filming, half day (up to 5 hours)', 'half day'],
  shoot_hour: ['Shooting', 'Filming, by the hour', 'hour'],
  event_hour: ['Shooting', 'Event coverage', 'hour'],
  second_camera: ['Crew', 'Second camera operator', 'day'],
  sound: ['Crew', 'Sound recordist', 'day'],
  gaffer: ['Crew', 'Gaffer (lighting)', 'day'],
  drone: ['Crew', 'Drone filming (pilot and drone)', 'day'],
  director: ['Crew', 'Director', 'day'],
  dit: ['Crew', 'Digital imaging technician', 'day'],
  prompter: ['Crew', 'Teleprompter operator', 'day'],
  cam_hire: ['Equipment', 'Camera hire', 'day'],
  light_hire: ['Equipment', 'Lighting hire', 'day'],
  audio_hire: ['Equipment', 'Sound kit hire', 'day'],
  gimbal_hire: ['Equipment', 'Gimbal hire', 'day'],
  preprod: ['Pre-production', 'Pre-production and planning', 'day'],
  recce: ['Pre-production', 'Location recce', 'visit'],
  edit_hour: ['Post-production', 'Editing, by the hour', 'hour'],
  edit_day: ['Post-production', 'Editing, full day', 'day'],
  grade: ['Post-production', 'Colour grading', 'hour'],
  mix: ['Post-production', 'Sound mix', 'hour'],
  motion: ['Post-production', 'Motion graphics', 'hour'],
  captions: ['Post-production', 'Captions or subtitles', 'video minute'],
  social_cut: ['Post-production', 'Cut-down for social media', 'each'],
  revision: ['Post-production', 'Extra round of changes', 'round'],
  music: ['Licences', 'Music licence', 'track'],
  stock_clip: ['Licences', 'Stock footage', 'clip'],
  travel_time: ['Travel', 'Travel time', 'hour'],
  mileage: ['Travel', 'Mileage', 'km'],
  rush: ['Extras', 'Rush delivery', 'each'],
  raw_handover: ['Extras', 'Raw footage handover', 'each'],
  archive: ['Extras', 'Project archiving', 'year'],
  wedding: ['Packages', 'Wedding film', 'each'],
};

export const isRegion = (key: string): key is Region => Object.hasOwn(RATES, key);

const isRateKey = (key = ''): key is RateKey => Object.hasOwn(LINES, key);

const unitOf = (key: RateKey, region: Region): string =>
  key === 'mileage' && (region === 'us' || region === 'uk') ? 'mile' : LINES[key][2];

const typicalOf = (key: RateKey, region: Region): Pick<PriceLine, 'unit' | 'price'> => ({
  unit: unitOf(key, region),
  price: RATES[region].items[key][1],
});

export const seedLines = (region: Region): PriceLine[] =>
  (Object.keys(LINES) as RateKey[]).map(key => {
    const [cat, desc] = LINES[key];
    return { id: uid(), cat, desc, ...typicalOf(key, region), seed: key };
  });

/** The typical rates to compare a line with. Undefined for the user's own lines, and once the unit was changed. */
export function guideFor(
  { seed, unit }: Partial<PriceLine>,
  region: string,
): { range: RateRange; thin: boolean } | undefined {
  if (!isRegion(region) || !isRateKey(seed) || unit !== unitOf(seed, region)) return undefined;
  return { range: RATES[region].items[seed], thin: RATES[region].thin.includes(seed) };
}

export const hasTypicalPrice = (line: PriceLine, region: string): boolean =>
  guideFor(line, region)?.range[1] === Number(line.price);

/** Gives a line the new region's typical price, unless the user has set a price or unit of their own. */
export function movedToRegion(line: PriceLine, from: string, to: Region): PriceLine {
  return hasTypicalPrice(line, from) && isRateKey(line.seed)
    ? { ...line, ...typicalOf(line.seed, to) }
    : line;
}
