/** The crew document: what the cast and crew need to know about one shoot. */
import { isObject } from '../../core/base/value';
import { eachVenueDetail, type VenueDetail } from '../../core/base/venue-details';
import { SharedError } from './errors';
import { CAST_MAX, STRIPS_MAX } from './limits';
import { count, day, entriesOf, fieldsOf, head, line, list, mail, text, time } from './rules';
import type { SentFields, DocumentHead } from './rules';

/** The strip colours. They are used as class names, so no other value may pass. */
const STRIPS = ['sb-int-day', 'sb-ext-day', 'sb-int-night', 'sb-ext-night'] as const;

export interface SharedPerson {
  name: string;
  role: string;
  phone: string;
  email: string;
  /** The e-mail field's text if it isn't an address. Show it, but never link it. */
  emailText?: string;
  call: string;
}

interface SharedScene {
  scene: string;
  ie: string;
  set: string;
  tod: string;
  desc: string;
  cast: string[];
  /** The length as written: "1 3/8". */
  pages: string;
  kind: (typeof STRIPS)[number];
}

export type SharedStrip = SharedScene | { banner: string };

export interface SharedDay {
  /** The day's number on the sender's stripboard. Numbers can skip. */
  n: number;
  date: string;
  pages: string;
  items: SharedStrip[];
}

export interface CrewDocument extends DocumentHead<'crew'> {
  /** The booking's id on the sender's device. It identifies the shoot across versions of its link. Can be empty. */
  ref: string;
  title: string;
  /** The label of a built-in job type. */
  type: string;
  date: string;
  /** Empty unless later than `date`. */
  endDate: string;
  start: string;
  end: string;
  /** The sender in one line. `by` has the same details apart. */
  producer: string;
  client: string;
  by: Record<'name' | 'business' | 'phone' | 'email', string>;
  call: Record<'general' | 'lunch' | 'wrap' | 'breaks' | 'dress' | 'weather' | 'emergency', string>;
  location: Record<'venue' | 'address' | VenueDetail | 'rules', string>;
  schedule: { date: string; time: string; item: string }[];
  crew: SharedPerson[];
  contacts: SharedPerson[];
  onSet: string;
  scenes: SharedDay[];
  /** How many strips were left out for being over the limits. */
  cut: number;
  shots: { text: string; done: boolean }[];
  kit: { name: string; cat: string; qty: number }[];
  deliverables: { name: string; duration: string; due: string; status: string }[];
  notes: string;
}

type TickedParts = 'client' | 'crew' | 'onSet' | 'scenes' | 'shots' | 'kit' | 'deliverables' | 'notes';

/** The document as written into a link. A part that the sender didn't tick is left out. */
export type SentCrew = Omit<CrewDocument, TickedParts | 'contacts' | 'newer' | 'cut'> &
  Partial<Pick<CrewDocument, TickedParts>> & { contacts?: Omit<SharedPerson, 'call'>[] };

/** The tutorial's practice job has this id on every device, so it can't identify a shoot. */
const PRACTICE_ID = 'practice-booking';
const STRIPS_PER_DAY = 400;
const CAST_PER_STRIP = 100;

/** Throws "damaged" if the document has no valid date. */
export function cleanCrew(sent: SentFields): CrewDocument {
  const date = day(sent.date);
  if (!date) throw new SharedError('damaged');
  const endDate = day(sent.endDate);
  const ref = line(sent.ref, 80);
  const by = fieldsOf(sent.by);
  return {
    ...head('crew', sent),
    ref: ref === PRACTICE_ID ? '' : ref,
    title: line(sent.title),
    type: line(sent.type, 60),
    date,
    endDate: endDate > date ? endDate : '',
    start: time(sent.start),
    end: time(sent.end),
    producer: line(sent.producer, 500),
    client: line(sent.client),
    by: {
      name: line(by.name),
      business: line(by.business),
      phone: line(by.phone, 60),
      email: mail(by.email),
    },
    call: cleanCall(fieldsOf(sent.call)),
    location: cleanLocation(fieldsOf(sent.location)),
    schedule: list(sent.schedule, 400, entry => ({
      date: day(entry.date),
      time: line(entry.time, 40),
      item: line(entry.item, 400),
    })),
    crew: list(sent.crew, 400, cleanPerson),
    contacts: list(sent.contacts, 200, cleanPerson),
    onSet: text(sent.onSet, 3000),
    ...cleanScenes(sent.scenes),
    shots: list(sent.shots, 2000, shot => ({ text: line(shot.text, 600), done: shot.done === true })),
    kit: list(sent.kit, 2000, item => ({
      name: line(item.name),
      cat: line(item.cat, 60),
      qty: count(item.qty),
    })),
    deliverables: list(sent.deliverables, 300, entry => ({
      name: line(entry.name),
      duration: line(entry.duration, 60),
      due: day(entry.due),
      status: line(entry.status, 40),
    })),
    notes: text(sent.notes, 8000),
  };
}

const cleanCall = (call: SentFields): CrewDocument['call'] => ({
  general: line(call.general, 40),
  lunch: line(call.lunch, 40),
  wrap: line(call.wrap, 40),
  breaks: line(call.breaks, 300),
  dress: text(call.dress, 1000),
  weather: text(call.weather, 1000),
  emergency: text(call.emergency, 500),
});

const cleanLocation = (location: SentFields): CrewDocument['location'] => ({
  venue: line(location.venue),
  address: text(location.address, 600),
  ...eachVenueDetail(({ key, longest }) => text(location[key], longest)),
  rules: text(location.rules, 6000),
});

function cleanPerson(person: SentFields): SharedPerson {
  const email = mail(person.email);
  const emailText = email ? '' : line(person.email);
  return {
    name: line(person.name),
    role: line(person.role),
    phone: line(person.phone, 60),
    email,
    ...(emailText && { emailText }),
    call: line(person.call, 40),
  };
}

/** The limits on strips and cast names apply to the whole document, and are used up in document order. */
function cleanScenes(sent: unknown): Pick<CrewDocument, 'scenes' | 'cut'> {
  const knownCast = new Set<string>();
  let room = STRIPS_MAX;
  let cut = 0;
  const scenes = list(sent, 200, shootDay => {
    const strips = entriesOf(shootDay.items).filter(isObject);
    const kept = strips.slice(0, Math.min(STRIPS_PER_DAY, room));
    room -= kept.length;
    cut += strips.length - kept.length;
    return {
      n: count(shootDay.n, 999),
      date: day(shootDay.date),
      pages: line(shootDay.pages, 20),
      items: kept.map(strip => cleanStrip(strip, knownCast)),
    };
  });
  return { scenes, cut };
}

function cleanStrip(strip: SentFields, knownCast: Set<string>): SharedStrip {
  if (strip.banner != null) return { banner: line(strip.banner, 300) };
  return {
    scene: line(strip.scene, 40),
    ie: line(strip.ie, 20),
    set: line(strip.set, 300),
    tod: line(strip.tod, 60),
    desc: text(strip.desc, 2000),
    cast: cleanCast(strip.cast, knownCast),
    pages: line(strip.pages, 20),
    kind: STRIPS.find(kind => kind === strip.kind) ?? 'sb-int-day',
  };
}

function cleanCast(sent: unknown, knownCast: Set<string>): string[] {
  const cast = new Set<string>();
  for (const entry of entriesOf(sent).slice(0, CAST_PER_STRIP)) {
    const name = line(entry);
    if (!name || (!knownCast.has(name) && knownCast.size >= CAST_MAX)) continue;
    knownCast.add(name);
    cast.add(name);
  }
  return [...cast];
}
