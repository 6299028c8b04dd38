/**
 * Merges a link's shooting days into a stripboard. Links carry no strip ids, so a strip from an earlier link is recognised
 * by what that link supplied for it, or else by its position. It keeps its id, the user's notes and the details that the
 * link hasn't changed since.
 */
import { isBreak, isScene, parseEighths, type ReadBoard } from '../../bookings/board';
import { groupBy, uid } from '../../core/base/text';
import type { Board, SentDetails, Strip } from '../../core/store/model';
import type { CrewDocument, SharedStrip } from '../documents/crew';
import { follow, low, newLineId, pairUp } from './compare';

interface MergedBoard {
  board: Required<Pick<Board, 'list' | 'cast' | 'updatedAt'>>;
  /** The ids of the link's strips. */
  strips: string[];
  /** What the link supplied for each of them, by id. */
  sent: [id: string, details: SentDetails][];
}

interface Placed {
  strip: Strip;
  /** What the link supplied for the strip. Undefined if that wasn't recorded. */
  sent: SentDetails | undefined;
  /** Counted from 1. Infinity for an unscheduled strip. */
  day: number;
  /** The position among the link's strips of that day. */
  place: number;
}

/** A higher day number doesn't add days to the board. */
const LAST_DAY = 366;

/**
 * @param days the length of the shoot
 * @param made tells whether a strip of `old` came from an earlier version of the link
 * @param sentBefore what that version supplied, by the strip's id
 * @returns undefined if the link has no strips
 */
export function boardFrom(
  { scenes }: Pick<CrewDocument, 'scenes'>,
  days: number,
  old: Pick<ReadBoard, 'list' | 'cast'> | undefined,
  made: (id: string) => boolean,
  sentBefore: ReadonlyMap<string, SentDetails> = new Map(),
): MergedBoard | undefined {
  const dayCount = Math.max(days, ...scenes.map(({ n }) => n).filter(n => n <= LAST_DAY));
  const incoming = incomingStrips(scenes, dayCount);
  if (!incoming.length) return undefined;

  const { breaks, linked, own } = readOld(old?.list ?? [], made, sentBefore);
  // All matches by content come first. Otherwise a new scene would inherit the notes of the scene that it pushed down.
  const matches = pairUp(incoming, linked, [contentKey, numberKey, positionKey]);
  const taken = new Set(old?.list.map(({ id }) => id));
  const merged = incoming.map(entry => {
    const earlier = matches.get(entry);
    const strip = earlier
      ? inherit(entry.strip, earlier)
      : { ...entry.strip, id: newLineId('strip', entry.sent, taken) };
    return { ...entry, strip };
  });

  const placed = [...merged, ...own];
  const byDay = groupBy(placed, ({ day }) => Math.min(day, dayCount + 1));
  const stripsOf = (day: number): Strip[] => (byDay.get(day) ?? []).map(({ strip }) => strip);
  const usedIds = new Set([...breaks.slice(0, dayCount), ...placed.map(({ strip }) => strip.id)]);
  const list: Strip[] = [];
  for (let day = 1; day <= dayCount; day++) {
    const id = breaks[day - 1] ?? (usedIds.has(`day-${day}`) ? uid() : `day-${day}`);
    list.push(...stripsOf(day), { id, type: 'break' });
  }
  list.push(...stripsOf(dayCount + 1));

  const incomingCast = merged.flatMap(({ strip }) => (isScene(strip) ? strip.cast : []));
  return {
    board: { list, cast: [...new Set([...(old?.cast ?? []), ...incomingCast])], updatedAt: Date.now() },
    strips: merged.map(({ strip }) => strip.id),
    sent: merged.map(({ strip, sent = {} }) => [strip.id, sent]),
  };
}

function incomingStrips(scenes: CrewDocument['scenes'], dayCount: number): Placed[] {
  const byNumber = new Map(scenes.map(({ n, items }) => [n, items]));
  return [...byNumber]
    .filter(([day]) => day <= dayCount)
    .sort(([a], [b]) => a - b)
    .flatMap(([day, items]) =>
      items
        .filter(item => !('banner' in item) || item.banner)
        .map((item, place) => {
          const strip = toStrip(item);
          return { strip, sent: detailsOf(strip), day, place };
        }),
    );
}

/** Returns a strip without an id. `boardFrom` gives it the id of the earlier strip that it matches, or else a new one. */
function toStrip(item: SharedStrip): Strip {
  if ('banner' in item) return { id: '', type: 'banner', text: item.banner };
  const { scene, ie, set, tod, desc, cast, pages, kind } = item;
  return {
    id: '',
    type: 'scene',
    scene,
    ie,
    set,
    tod,
    dn: kind.endsWith('night') ? 'N' : 'D',
    desc,
    cast: [...cast],
    eighths: parseEighths(pages) ?? 0,
    notes: '',
  };
}

/** The details that a link supplies, as text. Empty ones are left out, because a long board has thousands. */
function detailsOf(strip: Strip): Record<string, string> {
  if (strip.type === 'banner') return { text: strip.text };
  if (!isScene(strip)) return {};
  const { scene, ie, set, tod, dn, desc, cast, eighths } = strip;
  const details = { scene, ie, set, tod, dn, desc, cast: cast.join('\n'), eighths: String(eighths || '') };
  return Object.fromEntries(Object.entries(details).filter(([, value]) => value));
}

function readOld(
  list: readonly Strip[],
  made: (id: string) => boolean,
  sentBefore: ReadonlyMap<string, SentDetails>,
) {
  const breaks = list.filter(isBreak).map(({ id }) => id);
  const linked: Placed[] = [];
  const own: Placed[] = [];
  let day = 1;
  let place = 0;
  for (const strip of list) {
    const entry = { strip, sent: sentBefore.get(strip.id), day: day > breaks.length ? Infinity : day, place };
    if (isBreak(strip)) {
      day++;
      place = 0;
    } else if (made(strip.id)) {
      linked.push(entry);
      place++;
    } else own.push(entry);
  }
  return { breaks, linked, own };
}

function contentKey({ strip, sent = detailsOf(strip) }: Placed): string {
  const value = (field: string): string => low(String(sent[field] ?? ''));
  if (strip.type === 'banner') return `b|${value('text')}`;
  return value('scene') || value('set') ? `s|${value('scene')}|${value('set')}` : '';
}

/** A scene keeps its number when its set is renamed. */
const numberKey = ({ strip, sent = detailsOf(strip) }: Placed): string => low(String(sent.scene ?? ''));

const positionKey = ({ strip, day, place }: Placed): string => `${strip.type}|${day}|${place}`;

function inherit(strip: Strip, { strip: old, sent }: Placed): Strip {
  const [incoming, current] = [detailsOf(strip), detailsOf(old)];
  const isOwn = (field: string): boolean => {
    const value = incoming[field] ?? '';
    return !!sent && follow(value, sent[field] ?? '', current[field]) !== value;
  };
  const own = Object.entries(old).filter(([field]) => field === 'id' || field === 'notes' || isOwn(field));
  return { ...strip, ...Object.fromEntries(own) };
}
