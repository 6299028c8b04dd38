/** Maps the words that people file their kit under onto the app's own categories. */
import { CATEGORIES } from '../categories';
import { isNothing, plainLetters, wordList } from './cell-text';
import { CAPS } from './incoming';

export interface CategoryAnswer {
  to: string;
  /** `zarn`: one of `CATEGORIES`. `own`: one the user already has. `typed`: kept as it came. Empty: none was given. */
  how: 'zarn' | 'own' | 'typed' | '';
}

/** Written as `catKey` leaves them: lower case, no accents, no punctuation. */
const CAT_WORDS = {
  Camera: `camera, cameras, cam, cams, camera body, camera bodies, body, bodies, cine camera, cinema camera,
    cinema cameras, video camera, video cameras, camcorder, dslr, dslrs, mirrorless, action camera,
    action cam, stills camera, photo camera, camera package, kamera, kameras, camara, camaras`,
  Lens: `lens, lenses, glass, optics, prime, primes, zoom, zooms, prime lens, prime lenses, zoom lens,
    zoom lenses, cine lens, cine lenses, objektiv, objektive, objectif, objectifs, objetivo, objetivos,
    lente, lentes`,
  Lighting: `light, lights, lighting, led, leds, strobe, strobes, flash, flashes, lamp, lamps, fixture, fixtures,
    modifier, modifiers, softbox, softboxes, tungsten, hmi, led light, led lights, led panel,
    led panels, light fixture, lighting fixture, light modifier, light modifiers, licht, beleuchtung,
    lumiere, eclairage, iluminacion, luces, luci, luce, verlichting`,
  Audio: `audio, sound, mic, mics, microphone, microphones, recorder, recorders, lav, lavs, lavalier,
    lavaliers, boom, headphones, mixer, mixers, audio recorder, audio recorders, wireless audio,
    radio mic, radio mics, audio gear, sound gear, sound equipment, audio equipment, ton, son, sonido, suono, geluid`,
  Support: `support, tripod, tripods, monopod, monopods, head, heads, gimbal, gimbals, stabiliser, stabilisers,
    stabilizer, stabilizers, stabilisation, stabilization, slider, sliders, rig, rigs, steadicam,
    easyrig, sticks, legs, camera support, fluid head, fluid heads, shoulder rig, stativ, stative`,
  Grip: `grip, grips, stand, stands, clamp, clamps, rigging, flag, flags, dolly, dollies, jib, jibs, crane,
    cranes, track, sandbag, sandbags, grip equipment, light stand, light stands, c stand, c stands,
    apple box, apple boxes, grip and electric`,
  Drone: `drone, drones, uav, uavs, uas, aerial, aerials, quadcopter, multirotor, drohne, drohnen`,
  Monitoring: `monitor, monitors, monitoring, evf, viewfinder, viewfinders, video village, wireless video,
    video transmitter, video transmission, monitor recorder, recorder monitor`,
  Power: `power, battery, batteries, charger, chargers, generator, generators, v mount, v lock, v lok,
    power supply, power supplies, power distribution, akku, akkus, batterie, batterien`,
  Media: `media, card, cards, cfexpress, cfast, storage, drive, drives, ssd, ssds, memory, memory card,
    memory cards, sd card, sd cards, hard drive, hard drives, recording media, speicherkarten`,
  Accessories: `accessory, accessories, cable, cables, filter, filters, case, cases, bag, bags, adapter, adapters,
    adaptor, adaptors, cage, cages, consumable, consumables, matte box, follow focus, lens accessory,
    lens accessories, camera accessory, camera accessories, zubehor, accessoire, accessoires,
    accesorios, accessori`,
  Other: `other, others, misc, miscellaneous, general, uncategorised, uncategorized, various, sonstiges,
    divers, otros`,
};

const CATEGORY_BY_WORD = new Map(
  Object.entries(CAT_WORDS).flatMap(([category, words]) => wordList(words).map(word => [word, category])),
);

/** @param own The categories that the user already has. They win over the word table. */
export function mapCategory(typed: string, own: readonly string[] = []): CategoryAnswer {
  const text = singleSpaced(typed);
  const kept = keepCategory(text, own);
  const to = kept.how === 'typed' && (fromWords(text) ?? fromPath(text));
  return to ? { to, how: 'zarn' } : kept;
}

/** Like `mapCategory` without the word table, for lists that the app exported itself. */
export function keepCategory(typed: string, own: readonly string[] = []): CategoryAnswer {
  const text = singleSpaced(typed);
  if (isNothing(text)) return { to: '', how: '' };
  const owned = own.find(category => category.toLowerCase() === text.toLowerCase());
  const to = owned ?? text.slice(0, CAPS.category);
  return { to, how: CATEGORIES.includes(to) ? 'zarn' : owned ? 'own' : 'typed' };
}

/** Returns the one of `CATEGORIES` that the text names, or ''. */
export function standardCategory(text: string): string {
  const { to, how } = mapCategory(text);
  return how === 'zarn' ? to : '';
}

const singleSpaced = (text: string): string => text.replace(/\s+/g, ' ').trim();

const catKey = (text: string): string =>
  plainLetters(text)
    .replace(/[&+]/g, ' and ')
    .replace(/[^a-z0-9]+/g, ' ')
    .trim();

const lookup = (key: string): string | undefined =>
  CATEGORY_BY_WORD.get(key) ??
  CATEGORY_BY_WORD.get(key.replace(/s$/, '')) ??
  CATEGORY_BY_WORD.get(key.replace(/es$/, ''));

/** "Batteries & chargers" is Power, because both halves are. "Lights & stands" is neither Lighting nor Grip. */
function fromWords(text: string): string | undefined {
  const key = catKey(text);
  const whole = lookup(key);
  if (whole || !key.includes(' and ')) return whole;
  const [first, ...others] = key.split(' and ').map(lookup);
  return others.every(other => other === first) ? first : undefined;
}

/** Inventory programs export folder paths, such as "Kit > Microphones". The most specific step is tried first. */
function fromPath(text: string): string | undefined {
  const [first = '', ...others] = text.split(/[>/\\|:»→]/).filter(step => step.trim());
  const last = others.at(-1);
  return last ? (fromWords(last) ?? fromWords(first)) : undefined;
}
