/**
 * Every record that a person's copy can hold, typed once. Optional means that stored files can lack it.
 * Dates are "YYYY-MM-DD", times of day "HH:MM", moments milliseconds, references the ids of other records.
 */

/** A number, or the empty text of a box left empty. */
export type Amount = number | '';
/** An older record can hold a number as it was typed. */
export type Typed = number | string;

export interface Stored {
  id: string;
  updatedAt?: number;
}

export interface Geo {
  lat: number;
  lon: number;
}

export interface Profile {
  name: string;
  business: string;
  title: string;
  phone: string;
  email: string;
  website: string;
  location: string;
  /** The sign shown before every amount. */
  currency: string;
  bio: string;
  updatedAt?: number;
}

// ---- Bookings ----

export const STATUSES = [
  'Enquiry',
  'Quoted',
  'Confirmed',
  'Prepped',
  'Shot',
  'In post',
  'Delivered',
  'Archived',
  'Cancelled',
] as const;
export type Status = (typeof STATUSES)[number];

export interface Stakeholder {
  name?: string;
  role?: string;
  phone?: string;
  email?: string;
}

export interface EditDay {
  date: string;
  start?: string;
  end?: string;
}

/** A line inside a booking that a shared link made says so, and keeps changing with the link while untouched here. */
interface Line {
  id: string;
  shared?: true;
}

export interface Hire extends Line {
  name?: string;
  role?: string;
  rate?: Typed;
  rateUnit?: string;
  days?: Typed;
  phone?: string;
  email?: string;
  notes?: string;
}

export interface Rental extends Line {
  item?: string;
  from?: string;
  cost?: Typed;
  pickup?: string;
  return?: string;
  booked?: 'no' | 'yes' | 'back';
}

export interface Shot extends Line {
  text: string;
  done?: boolean;
  scene?: string;
}

/** A memory card: copied to two drives, off the card, checked, and cleared for reuse. */
export interface MediaCard {
  id: string;
  label: string;
  d1?: boolean;
  d2?: boolean;
  off?: boolean;
  ver?: boolean;
  clr?: boolean;
}

export interface Deliverable extends Line {
  name: string;
  duration?: string;
  due?: string;
  status?: string;
  link?: string;
  delivered?: string | number;
}

export interface Licence {
  id: string;
  kind?: string;
  title?: string;
  licence?: string;
  source?: string;
  cost?: Typed;
}

export interface ExtraCheck {
  id: string;
  stage: string;
  text: string;
}

export type CrewState = '' | 'asked' | 'confirmed' | 'declined';

export interface SceneStrip {
  id: string;
  type: 'scene';
  /** The number as written: "12", "12A", "A12". */
  scene: string;
  ie: string;
  set: string;
  tod: string;
  /** The strip's colour where it was chosen: day or night. */
  dn: 'D' | 'N' | '';
  desc: string;
  cast: string[];
  /** Length in eighths of a page. */
  eighths: number;
  notes: string;
}

/** A strip of the stripboard: a scene, a line across the board, or the break that ends a shooting day. */
export type Strip = SceneStrip | { id: string; type: 'banner'; text: string } | { id: string; type: 'break' };

export interface Board {
  list?: Strip[];
  cast?: string[];
  updatedAt?: number;
  /** After a restore: when its scenes were last changed. */
  editedAt?: number;
}

export interface ScheduleLine extends Line {
  date?: string;
  time?: string;
  item?: string;
}

export interface CallSheet {
  generalCall?: string;
  lunch?: string;
  wrap?: string;
  schedule?: ScheduleLine[];
  attendees?: string;
  weather?: string;
  dress?: string;
  emergency?: string;
  notes?: string;
  version?: number;
  editedAt?: number;
  sentAt?: number;
  sentBoard?: number;
  sentEdited?: number;
  sentHash?: string;
  include?: Partial<Record<'kit' | 'rules' | 'sun' | 'contacts' | 'notes' | 'scenes', boolean>>;
}

export interface MoneyLine {
  id: string;
  desc?: string;
  qty?: Typed;
  unit?: string;
  price?: Typed;
  src?: string;
  sq?: Typed;
}

export interface Payment {
  id: string;
  date?: string;
  amount?: Typed;
  method?: string;
  note?: string;
}

export interface MoneyDocument {
  number?: string;
  date?: string;
  until?: string;
  due?: string;
  lines?: MoneyLine[];
  taxRate?: Typed;
  taxLabel?: string;
  notes?: string;
  status?: string;
  deposit?: Typed;
  payments?: Payment[];
  calc?: unknown;
  sentAt?: number;
  acceptedAt?: number;
  paidAt?: number;
  updatedAt?: number;
}

export interface BudgetLine {
  id: string;
  cat?: string;
  desc?: string;
  qty?: Typed;
  unit?: string;
  rate?: Typed;
  actual?: Typed;
  supplier?: string;
  src?: string;
}

/** The private cost plan of a job. */
export interface Budget {
  lines?: BudgetLine[];
  skip?: string[];
  updatedAt?: number;
}

/** What a shared link made or changed, and how it left things. */
export interface BookingShared {
  ref?: string;
  by?: string;
  at?: number;
  updated?: number;
  made?: boolean;
  note?: string;
  kitNote?: string;
  contacts?: unknown;
  producer?: unknown;
  sent?: unknown;
  rows?: { strips?: string[]; [list: string]: unknown };
}

export interface Booking extends Stored {
  title?: string;
  client?: string;
  /** The key of a built-in job type, or the id of a project template. */
  type?: string;
  date: string;
  /** Only when later than `date`. */
  endDate?: string;
  editDays?: EditDay[];
  status?: Status;
  start?: string;
  end?: string;
  venueId?: string;
  address?: string;
  stakeholders?: Stakeholder[];
  crew?: string[];
  kits?: string[];
  gear?: string[];
  /** Units of an item, only where more than one. */
  gearQty?: Record<string, number>;
  breakMinutes?: Amount;
  breakNote?: string;
  notes?: string;
  /** Ticked checklist lines, and when. */
  checks?: Record<string, number>;
  extraChecks?: ExtraCheck[];
  /** Set once ticks under older line ids were carried over. */
  ticksOwn?: 1;
  archiveAsked?: number;
  hires?: Hire[];
  rentals?: Rental[];
  shots?: Shot[];
  media?: MediaCard[];
  deliverables?: Deliverable[];
  licences?: Licence[];
  crewStatus?: Record<string, CrewState>;
  crewCall?: Record<string, string>;
  board?: Board;
  shotImportReview?: { at: number; scenes: number };
  callSheet?: CallSheet;
  quote?: MoneyDocument;
  invoice?: MoneyDocument;
  quoteGoneAt?: number;
  invoiceGoneAt?: number;
  budget?: Budget;
  shared?: BookingShared;
  practice?: true;
}

// ---- Crew, equipment, venues, insurance ----

/** The mark of what came from a shared link. */
export interface SharedMark {
  by?: string;
  at?: number;
  ref?: string;
  sent?: unknown;
}

export interface CrewPerson extends Stored {
  name?: string;
  role?: string;
  phone?: string;
  email?: string;
  rate?: Typed;
  rateUnit?: string;
  link?: string;
  notes?: string;
  shared?: SharedMark;
  /** One of the set-up walkthrough's sample people. */
  sample?: boolean;
}

export interface ServiceEntry {
  id: string;
  date?: string;
  kind?: string;
  note?: string;
  cost?: Typed;
}

export interface GearItem extends Stored {
  name?: string;
  category?: string;
  serial?: string;
  location?: string;
  qty?: Typed;
  /** Of one unit. */
  value?: Typed;
  purchased?: string;
  warranty?: string;
  /** Months between services; empty or 0 for none. */
  serviceEvery?: Typed;
  firmware?: string;
  notes?: string;
  log?: ServiceEntry[];
  shared?: SharedMark;
}

export interface Kit extends Stored {
  name?: string;
  description?: string;
  gear?: string[];
  gearQty?: Record<string, number>;
  notes?: string;
  shared?: SharedMark;
}

export interface Policy extends Stored {
  type?: string;
  provider?: string;
  policy?: string;
  cover?: Typed;
  premium?: Typed;
  renewal?: string;
  phone?: string;
  claims?: string;
  link?: string;
  notes?: string;
}

export type Permission = 'allowed' | 'ask' | 'no';

export interface Venue extends Stored {
  name?: string;
  type?: string;
  address?: string;
  geo?: Geo | null;
  mapLink?: string;
  contact?: string;
  phone?: string;
  email?: string;
  perms?: Record<string, Permission>;
  rules?: string;
  permit?: string;
  permitNotes?: string;
  access?: string;
  parking?: string;
  hospital?: string;
  power?: string;
  /** The day the rules were last confirmed. */
  checked?: string;
  notes?: string;
  shared?: SharedMark;
}

/** A crew role the person typed. Its id is made from its folded name, so one role typed on two devices is one record. */
export interface MyRole extends Stored {
  name: string;
}

// ---- Hours ----

/** No `end` while it lasts. */
export interface Break {
  start: number;
  end?: number | null;
  /** The length it was taken for, in minutes. */
  planned?: number;
}

/** Worked time. No `end` while the clock runs. */
export interface Shift extends Stored {
  bookingId?: string | null;
  kind?: 'shoot' | 'edit';
  date?: string;
  start: number;
  end?: number | null;
  breaks: Break[];
  note?: string;
}

// ---- Timecode logs and scripts ----

export type LineKind = 'heading' | 'character' | 'dialogue' | 'paren' | 'transition' | 'para';

/** Emphasis from one character position of a text up to another; the letters "b", "i" and "u" say which. */
export type Mark = [start: number, end: number, letters: string];

export interface ScriptPara {
  id?: string;
  text: string;
  kind?: LineKind;
  /** Staging, not words to be spoken. */
  dir?: boolean;
  marks?: Mark[];
  [field: string]: unknown;
}

export interface Script {
  name?: string;
  paras: ScriptPara[];
  /** When it was read in, as ISO text. */
  imported?: string;
  /** When one of its lines was last edited, as ISO text. */
  rev?: string;
}

export interface LogNote {
  id: string;
  /** None while the log is not synced to a camera. */
  frames?: number | null;
  text?: string;
  at?: string | number;
  kind?: string;
  take?: number;
  dur?: number;
  rate?: string;
  para?: string;
  start?: number;
  end?: number;
  quote?: string;
  /** When it was last changed. */
  upd?: number;
}

export interface TimecodeLog extends Stored {
  title?: string;
  rate?: string;
  mode?: 'free' | 'record';
  camera?: string;
  bookingId?: string;
  created?: string | number;
  notes: LogNote[];
  sync?: { frames: number; ms: number; how?: string; rolling?: boolean; dev?: string; at?: number } | null;
  take?: number;
  autoTakes?: boolean;
  script?: Script | null;
  scriptAt: number;
  open?: boolean;
  openAt?: number;
  /** Deleted notes, and when. */
  dead?: Record<string, number>;
  practice?: boolean;
  prompt?: { focus?: number };
}

// ---- Settings that travel with the data ----

export interface CalendarEntry {
  id?: string;
  hash?: string;
  at?: number;
  day?: string;
  seen?: number;
}

export interface CalendarLink {
  provider: 'google' | 'microsoft' | null;
  calendarId: string | null;
  calendarFor?: string;
  events: Record<string, CalendarEntry>;
  feed: boolean;
  updatedAt: number;
}

export interface TemplateDeliverable {
  name?: string;
  duration?: string;
  /** Days from the last shoot day. */
  dueDays?: Typed;
}

/** A job type of the person's own. */
export interface ProjectTemplate extends Stored {
  name?: string;
  icon?: string;
  /** The built-in job type whose checklists it starts from. */
  base?: string;
  start?: string;
  end?: string;
  breakMinutes?: Amount;
  breakNote?: string;
  kits?: string[];
  gear?: string[];
  gearQty?: Record<string, number>;
  crew?: string[];
  notes?: string;
  deliverables?: TemplateDeliverable[];
  /** One a line. */
  shots?: string;
  schedule?: { time?: string; item?: string }[];
  cs_generalCall?: string;
  cs_lunch?: string;
  cs_wrap?: string;
  cs_dress?: string;
  cs_emergency?: string;
  instructions?: string;
}

/** The person's checklist lines: job type to stage to texts, beside the time of the last change. */
export interface ChecklistTemplates {
  updatedAt?: number;
  [type: string]: Record<string, string[]> | number | undefined;
}

/** Quote and invoice settings as stored: read through their defaults. */
export interface Billing {
  updatedAt: number;
  [setting: string]: unknown;
}

export interface PriceLine {
  id: string;
  cat?: string;
  desc?: string;
  [field: string]: unknown;
}

export interface PriceList {
  list: PriceLine[] | null;
  region: string;
  updatedAt: number;
}

// ---- The database ----

export interface Lists {
  bookings: Booking[];
  crew: CrewPerson[];
  gear: GearItem[];
  insurance: Policy[];
  kits: Kit[];
  venues: Venue[];
  logs: TimecodeLog[];
  shifts: Shift[];
  projectTemplates: ProjectTemplate[];
  myRoles: MyRole[];
}
export type ListName = keyof Lists;
export type RecordOf<Name extends ListName> = Lists[Name][number];

export interface Database extends Lists {
  version: number;
  /** The newest time this copy has seen. */
  updatedAt: number;
  profile: Profile;
  /** Deletion marks: record id to time. */
  deleted: Record<string, number>;
  calSync: CalendarLink;
  templates: ChecklistTemplates;
  billing: Billing;
  priceList: PriceList;
}

export const blank = (): Database => ({
  version: 1,
  updatedAt: 0,
  profile: {
    name: '',
    business: '',
    title: '',
    phone: '',
    email: '',
    website: '',
    location: '',
    currency: '$',
    bio: '',
  },
  bookings: [],
  crew: [],
  gear: [],
  insurance: [],
  kits: [],
  venues: [],
  logs: [],
  shifts: [],
  deleted: {},
  calSync: { provider: null, calendarId: null, events: {}, feed: false, updatedAt: 0 },
  templates: {},
  projectTemplates: [],
  billing: { updatedAt: 0 },
  priceList: { list: null, region: '', updatedAt: 0 },
  myRoles: [],
});

/** The lists whose records merge whole, by their own time. Timecode logs merge note by note. */
export const RECORD_LISTS = [
  'bookings',
  'crew',
  'gear',
  'insurance',
  'kits',
  'venues',
  'shifts',
  'projectTemplates',
  'myRoles',
] as const satisfies ListName[];
export const ALL_LISTS = [...RECORD_LISTS, 'logs'] as const satisfies ListName[];
