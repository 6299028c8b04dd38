/** Maps the words that people file their kit under onto the app's own categories. */
import { CATEGORIES } from '../categories';
import { isNothing, withoutAccents, splitWordList } from './cell-text';
import { CAPS } from './incoming';

/**
 * Takes the text of a category cell and decides which category it means and how sure that is. The
 * text has its spaces collapsed and is compared with the user's own categories and the standard
 * ones. If neither knows it, it goes to a multilingual word table, first as a whole phrase or as
 * halves joined by "and", and then as the steps of a folder path. What still has no match is kept
 * as typed. The table becomes a lookup map once, when the module loads, and nothing changes it
 * afterwards.
 */
export interface CategoryAnswer {
  /**
   * In the user's own spelling for `own`, and cut to `CAPS.category` characters for `typed`.
   */
  to: string;
  /** `zarn`: one of `CATEGORIES`. `own`: one the user already has. `typed`: kept as it came. Empty: none was given. */
  how: 'zarn' | 'own' | 'typed' | '';
}

/** Written as `catKey` leaves them: lower case, no Latin accents, no punctuation. */
const CAT_WORDS = {
  Camera: `camera, cameras, cam, cams, camera body, camera bodies, body, bodies, cine camera, cinema camera,
    cinema cameras, video camera, video cameras, camcorder, dslr, dslrs, mirrorless, action camera,
    action cam, stills camera, photo camera, camera package, kamera, kameras, camara, camaras,
    kamery, videocamera, videocamere, telecamere, videokamera, videokameras, カメラ, 相机, 摄像机, 카메라, камера, камеры,
    kamerat, kaamerad, kamere, camere, kameror, kameraer, appareils, boitiers, fotocamere, cuerpos,
    카메라들, камери`,
  Lens: `lens, lenses, glass, optics, prime, primes, zoom, zooms, prime lens, prime lenses, zoom lens,
    zoom lenses, cine lens, cine lenses, objektiv, objektive, objectif, objectifs, objetivo, objetivos,
    lente, lentes,
    lenzen, objectieven, optik, optiken, optique, optiques, optica, opticas, obiettivo, obiettivi, ottiche, obiektywy, optyka, レンズ, 镜头, 렌즈, объективы, об єктиви,
    objektivy, objektivi, objektiver, objektivai, obiective, objektiivit, objektiivid, objektifler,
    lentilles, verres, objetivas, objectivas, szkla, objektivok, лінзи`,
  Lighting: `light, lights, lighting, led, leds, strobe, strobes, flash, flashes, lamp, lamps, fixture, fixtures,
    modifier, modifiers, softbox, softboxes, tungsten, hmi, led light, led lights, led panel,
    led panels, light fixture, lighting fixture, light modifier, light modifiers, licht, beleuchtung,
    lumiere, eclairage, iluminacion, luces, luci, luce, verlichting,
    lampen, leuchten, luz, iluminacao, illuminazione, ljus, lys, swiatlo, oswietlenie, 照明, ライト, 灯光, 조명, свет, світло,
    lumieres, projecteurs, luci led, focos, faretti, lampor, lamper, belysning, svetla,
    svetlo, osvetleni, vilagitas, lampak, lumini, rasvjeta, svjetla, valot, valo, valgus, valgustus,
    isik, isiklar, gaisma, sviesa, verlichting en lampen, освещение, освітлення`,
  Audio: `audio, sound, mic, mics, microphone, microphones, recorder, recorders, lav, lavs, lavalier,
    lavaliers, boom, headphones, mixer, mixers, audio recorder, audio recorders, wireless audio,
    radio mic, radio mics, audio gear, sound gear, sound equipment, audio equipment, ton, son, sonido, suono, geluid,
    mikrofon, mikrofone, micros, microfoni, microfonos, microfones, som, ljud, lyd, dzwiek, 音声, 録音, マイク, 音频, 录音, 오디오, звук,
    prise de son, microphones hf, microfonia, zvuk, zvok, hangtechnika, sunet, aani,     skana, garsas, geluid en microfoons, microfoons, mikrofoner, mikrofony, микрофоны, мікрофони`,
  Support: `support, tripod, tripods, monopod, monopods, head, heads, gimbal, gimbals, stabiliser, stabilisers,
    stabilizer, stabilizers, stabilisation, stabilization, slider, sliders, rig, rigs, steadicam,
    easyrig, sticks, legs, camera support, fluid head, fluid heads, shoulder rig, stativ, stative,
    statief, statieven, trepied, trepieds, treppiede, treppiedi, tripode, tripodes, tripes, statywy, 三脚, 三脚架, 삼각대, штативы,
    pieds, soportes, sostegni, cavalletti, supporti, stativer, stativy, stativi, allvanyok, allvany,
    trepiede foto, jalustat, statiivid, stovai, statyw, statyvai`,
  Grip: `grip, grips, stand, stands, clamp, clamps, rigging, flag, flags, dolly, dollies, jib, jibs, crane,
    cranes, track, sandbag, sandbags, grip equipment, light stand, light stands, c stand, c stands,
    apple box, apple boxes, grip and electric,
    machinerie, machino, maquinaria, グリップ,
    machinerie et grip, macchinisti, macchineria, maquinaria de rodaje, szyny`,
  Drone: `drone, drones, uav, uavs, uas, aerial, aerials, quadcopter, multirotor, drohne, drohnen,
    dron, droni, ドローン, 无人机, 드론,
    drony, dronovi, dronid, dronit, dronai, dronlar, droner, дроны, дрони`,
  Monitoring: `monitor, monitors, monitoring, evf, viewfinder, viewfinders, video village, wireless video,
    video transmitter, video transmission, monitor recorder, recorder monitor,
    monitore, monitores, monitoren, moniteur, moniteurs, モニター, 监视器,
    monitory, monitori, skarmar, skjermer, naytot, ekrany, ecrans, pantallas, schermi, beeldschermen`,
  Power: `power, battery, batteries, charger, chargers, generator, generators, v mount, v lock, v lok,
    power supply, power supplies, power distribution, akku, akkus, batterie, batterien,
    strom, stromversorgung, alimentation, alimentacion, alimentazione, energia, bateria, baterias, batterijen, zasilanie, prad, 電源, バッテリー, 电源,
    energie, energia electrica, alimentations, electricite, baterie, baterky, napajeni, napajanje,
    akkumulatorok, batterier, stroem, strom og batterier, virta, akut, akud, toide, guc, guc,
    kaynagi, piller, accus, akkus und strom, аккумуляторы, питание, живлення, акумулятори`,
  Media: `media, card, cards, cfexpress, cfast, storage, drive, drives, ssd, ssds, memory, memory card,
    memory cards, sd card, sd cards, hard drive, hard drives, recording media, speicherkarten,
    speicher, speichermedien, cartes memoire, tarjetas, schede, geheugenkaarten, メディア, 記録メディア,
    cartes, tarjetas de memoria, schede di memoria, schede memoria, cartoes, cartoes de memoria, karty,
    karty pamieci, pametove karty, minneskort, hukommelseskort, muistikortit, malukaardid, dyski,
    disques, dischi, discos, karten, kaarten`,
  Accessories: `accessory, accessories, cable, cables, filter, filters, case, cases, bag, bags, adapter, adapters,
    adaptor, adaptors, cage, cages, consumable, consumables, matte box, follow focus, lens accessory,
    lens accessories, camera accessory, camera accessories, zubehor, accessoire, accessoires,
    accesorios, accessori,
    kabel, kabels, cavi, acessorios, tillbehor, tilbehor, akcesoria, ケーブル, アクセサリー, 配件,
    prislusenstvi, prislusenstvo, tartozekok, accesorii, pribor, tarvikkeet, lisatarvikkeet,
    lisavarustus, aksesuarlar, aksesuar, piederumi, priedai, kabler, kablar, kable, kabely, cables et,
    accessoires, cableado, аксессуары, аксесуари`,
  Other: `other, others, misc, miscellaneous, general, uncategorised, uncategorized, various, sonstiges,
    divers, otros,
    varie, varios, overig, overige, diversen, diverses, verschiedenes, outros, ovrigt, その他, 其他, 기타,
    inne, rozne, ostatni, ruzne, egyeb, altele, diverse, ostalo, razno, ovrigt diverse, andet, annet,
    muut, muu, sekalaista, diger, cits, kita, autres, altro, outras, прочее, разное, інше`,
};

/**
 * Turns the lists inside out, so that "tripod" leads to Support. Splitting at a comma plus any
 * white space also swallows the line breaks inside the lists. If a word stood in two lists, the
 * later category would win. The category names go out as `zarn` without another check, so they
 * must be spelled as in `CATEGORIES`.
 */
const CATEGORY_BY_WORD = new Map(
  Object.entries(CAT_WORDS).flatMap(([category, words]) =>
    splitWordList(words).map(word => [word, category]),
  ),
);

/** @param own The categories that the user already has. They win over the word table. */
export function mapCategory(typed: string, own: readonly string[] = []): CategoryAnswer {
  const text = singleSpaced(typed);
  const kept = keepCategory(text, own);
  // Only a text that `keepCategory` didn't recognise gets this far. With an own category "Lights",
  // typing "lights" gives that one and not Lighting. The table sees the whole text, even where the
  // kept copy was cut.
  const to = kept.how === 'typed' && (fromWords(text) ?? fromPath(text));
  return to ? { to, how: 'zarn' } : kept;
}

/** Like `mapCategory` without the word table, for lists that the app exported itself. */
export function keepCategory(typed: string, own: readonly string[] = []): CategoryAnswer {
  const text = singleSpaced(typed);
  if (isNothing(text)) return { to: '', how: '' };
  // Ignores case but not accents, and yields the user's spelling. The comparison comes before the
  // cut, so a long text can't match by its beginning alone.
  const owned = own.find(category => category.toLowerCase() === text.toLowerCase());
  const to = owned ?? text.slice(0, CAPS.category);
  // The standard categories are checked first, so one that the user also has counts as `zarn`.
  // This check minds case: "camera" comes out as `typed` unless the user has that category, and
  // `mapCategory` then finds it in the word table.
  return { to, how: CATEGORIES.includes(to) ? 'zarn' : owned ? 'own' : 'typed' };
}

/** Returns the one of `CATEGORIES` that the text names, or ''. */
export function standardCategory(text: string): string {
  // Without own categories the answer can't be `own`, and both `typed` and an empty cell give ''.
  // Callers pass this function straight to `findIndex`, which adds the index as a second argument,
  // so an optional second parameter here would receive that number.
  const { to, how } = mapCategory(text);
  return how === 'zarn' ? to : '';
}

const singleSpaced = (text: string): string => text.replace(/\s+/g, ' ').trim();

/**
 * Makes typed text comparable with the table: "C-Stand" becomes "c stand" and "Éclairage + son"
 * becomes "eclairage and son". The signs & and + must turn into words before the punctuation goes,
 * or the two halves would run together. Marks are kept because `withoutAccents` leaves letters
 * decomposed, and NFC then joins them again. Korean syllables need that too, or they would never
 * equal the table's.
 */
const catKey = (text: string): string =>
  withoutAccents(text)
    .replace(/[&+]/g, ' and ')
    .replace(/[^\p{L}\p{M}\p{N}]+/gu, ' ')
    // The marks of Japanese letters are not accents.
    .normalize('NFC')
    .trim();

/**
 * Tries the word as it is, then without "s", then without "es", which spares the table many
 * plurals. "matte boxes" fails as "matte boxe" and is found as "matte box", so Accessories.
 */
const lookup = (key: string): string | undefined =>
  CATEGORY_BY_WORD.get(key) ??
  CATEGORY_BY_WORD.get(key.replace(/s$/, '')) ??
  CATEGORY_BY_WORD.get(key.replace(/es$/, ''));

/** "Batteries & chargers" is Power, because both halves are. "Lights & stands" is neither Lighting nor Grip. */
function fromWords(text: string): string | undefined {
  const key = catKey(text);
  const whole = lookup(key);
  // A phrase that is in the table as a whole wins over its halves. "Grip & electric" is Grip this
  // way, though "electric" alone is unknown and comparing the halves would give nothing.
  if (whole || !key.includes(' and ')) return whole;
  const [first, ...others] = key.split(' and ').map(lookup);
  // An unknown half also prevents a match, on either side. If no half is known, `first` is
  // undefined and so is the result.
  return others.every(other => other === first) ? first : undefined;
}

/** Inventory programs export folder paths, such as "Kit > Microphones". The most specific step is tried first. */
function fromPath(text: string): string | undefined {
  // Blank steps are dropped, so a separator at the start or end adds no step. A text with a single
  // step returns undefined, since `fromWords` has already tried it.
  const [first = '', ...others] = text.split(/[>/\\|:»→]/).filter(step => step.trim());
  const last = others.at(-1);
  // "Audio > Spares" is Audio, because the last step is unknown and the first one is not. Steps in
  // between are not tried, so "Kit > Audio > Spares" stays as typed.
  return last ? (fromWords(last) ?? fromWords(first)) : undefined;
}
