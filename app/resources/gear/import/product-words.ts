/** Recognises the names of products, which are never headings. */
import { MONTHS } from '../../../formats/line-count';

const MAKERS =
  'sony|canon|nikon|panasonic|lumix|fuji(?:film|non)?|blackmagic|bmpcc|arri|jvc|leica|sigma|tamron|tokina|samyang|rokinon|zeiss|cooke|ang[eé]nieux|laowa|viltrox|atomos|smallhd|portkeys|feelworld|teradek|hollyland|accsoon|aputure|amaran|godox|nanlite|nanlux|astera|litepanels|kino ?flo|dedolight|profoto|elinchrom|bowens|neewer|rotolight|sachtler|manfrotto|libec|benro|gitzo|o.?connor|vinten|ronford|easyrig|dji|zhiyun|moza|gopro|insta360|sennheiser|r[oø]de|shure|tascam|deity|lectrosonics|wisycom|schoeps|neumann|akg|rycote|sound devices|tentacle|smallrig|tilta|matthews|avenger|kupo|sandisk|lexar|angelbird|prograde|samsung|lacie|anton bauer|core swx|idx|jackery|ecoflow|audio-technica|beyerdynamic|behringer|yamaha|mackie|datavideo|atem|macbook|i?mac|ipad|motorola|walimex|rosco|lee filters|tiffen|hoya';
const MAKER = new RegExp(`(?<!\\p{L})(?:${MAKERS})(?!\\p{L})`, 'iu');
/** A part of a model's name, such as "FX6" and "600d", but not the 2 of "Case 2". A line that begins with "Mavic 3" names one too. */
const MODEL = /\p{sc=Latin}\d|\d\p{sc=Latin}|^(?:mavic|osmo|ronin) \d/iu;
const NUMBER = /\d[.,/]?\d/;
/** Numbers that name no model: dates ("5.06.24", "3rd"), times ("7am"), the weight of a case, and "Invoice 20231". */
const OTHER_NUMBERS = new RegExp(
  '(?<![\\p{L}\\d])(?:20[0-4]\\d|\\d{5,}|\\d{1,2} ?(?:kg|lbs?|am|pm|st|nd|rd|th)|\\d{1,2}:\\d\\d(?: ?[ap]m)?|' +
    `\\d{1,2}\\.? (?:${MONTHS})|\\d{1,2}[./]\\d\\d(?:[./]\\d{2,4})?|\\d{1,2}\\/\\d{1,2})(?![\\p{sc=Latin}\\d])`,
  'giu',
);
const DAY =
  /(?<!\p{L})(?:(?:mon|tues?|wed(?:nes)?|thu(?:rs)?|fri|sat(?:ur)?|sun)(?:day|(?= ?(?:\d|[,:–-]|$)))|(?:mon|diens|donners|frei|sams|sonn)tag|mittwoch|lundi|mardi|mercredi|jeudi|vendredi|samedi|dimanche|lunes|martes|mi[eé]rcoles|jueves|viernes|s[aá]bado|domingo|lunedì|martedì|mercoledì|giovedì|venerdì|sabato|domenica|day|tag|jour|d[ií]a|giorno|dag) ?\d{0,2}(?:st|nd|rd|th|\.)?(?!\p{L})/iu;

/** These are also the names of devices, so on a line of their own they aren't the heading of a maker's products. */
const DEVICES = /^(?:gopro|easyrig|atem|macbook|i?mac|ipad|lumix|kino ?flo|dedolight)$/i;
const MAKER_ALONE = new RegExp(`^(?:${MAKERS})$`, 'i');
/** Makers whose names are also everyday words. */
const VAGUE_MAKER = /^(?:zoom|red|apple|hp|dell|peli(?:can)?|swit|tether ?tools|lowepro|zacuto)$/i;

export const namesMaker = (text: string): boolean => MAKER.test(text);

/** @param vague Accept "Zoom" too, because the list has other headings that are makers. */
export const isMaker = (text: string, vague = false): boolean =>
  (MAKER_ALONE.test(text) && !DEVICES.test(text)) || (vague && VAGUE_MAKER.test(text));

/** "Day 2" and "Mon 3rd" hold numbers too, but name a day. */
export const namesDay = (text: string): boolean => DAY.test(text);

/** @param numbered The number in the text may be that of a place, such as "Pelican 1510". */
export function namesProduct(text: string, numbered = false): boolean {
  const bare = text.replace(OTHER_NUMBERS, '');
  return MAKER.test(text) || ((MODEL.test(bare) || (!numbered && NUMBER.test(bare))) && !namesDay(text));
}
