/**
 * The built-in checklist lines. Be careful when rewording one: ticks are stored under an id made from the text, and the
 * paperwork ticks "Quote / estimate sent", "Final invoice sent", "Paid" and "Call sheet sent" by that id.
 */
import type { JobType } from './job-types';
import type { Stage } from './stages';

/** The tool that a line is about. */
export type ChecklistAction =
  | 'quote'
  | 'crew'
  | 'venue'
  | 'insurance'
  | 'hires'
  | 'shots'
  | 'tcnotes'
  | 'callsheet'
  | 'kit'
  | 'field'
  | 'media'
  | 'hours'
  | 'licences'
  | 'deliverables'
  | 'invoice';

/** The lines common to all job types. */
export const BASE: Record<Stage, readonly (readonly [text: string, action?: ChecklistAction])[]> = {
  Enquiry: [
    ['Brief received: objectives, audience, deliverables'],
    ['Budget range known'],
    ['Dates and location pencilled'],
    ['Crew and kit availability checked'],
  ],
  Quoted: [
    ['Quote / estimate sent', 'quote'],
    ['Terms and contract sent'],
    ['Deliverables and deadlines agreed'],
    ['Usage / licensing term agreed'],
  ],
  Confirmed: [
    ['Deposit received'],
    ['Booking in the calendar'],
    ['Crew asked and confirmed', 'crew'],
    ['Venue confirmed, permits requested', 'venue'],
    ['Insurance certificate sent', 'insurance'],
    ['Hires booked', 'hires'],
  ],
  Prepped: [
    ['Shot list / storyboard done', 'shots'],
    ['Script loaded for notes', 'tcnotes'],
    ['Call sheet sent', 'callsheet'],
    ['Kit packed, batteries charged', 'kit'],
    ['Cards formatted'],
    ['Release forms prepared'],
    ['Risk assessment done'],
    ['Weather and sun checked', 'field'],
  ],
  Shot: [
    ['Shot list covered', 'shots'],
    ['Media offloaded and backed up', 'media'],
    ['Cards cleared only after two copies'],
    ['Hours logged', 'hours'],
    ['Releases signed and filed'],
  ],
  'In post': [
    ['Media organised and synced'],
    ['Assembly cut'],
    ['Rough cut sent for review (v1)'],
    ['Feedback received'],
    ['Fine cut'],
    ['Grade'],
    ['Sound mix'],
    ['Music and stock licences logged', 'licences'],
  ],
  Delivered: [
    ['Deliverables sent', 'deliverables'],
    ['Client approved'],
    ['Final invoice sent', 'invoice'],
    ['Paid', 'invoice'],
  ],
  Archived: [
    ['Project archived, location noted'],
    ['Portfolio / testimonial asked'],
    ['Drives cleared for reuse'],
  ],
};

/** The extra lines of each built-in type, which follow the common ones. */
export const EXTRA: Partial<Record<JobType, Partial<Record<Stage, readonly string[]>>>> = {
  wedding: {
    Prepped: ['Timeline from the couple or planner', 'Family group list'],
    Shot: ['Speeches recorded with a second mic'],
  },
  event: {
    Confirmed: ['Accreditation / passes arranged'],
    Prepped: ['Run of show received', 'Power and position with the venue AV team'],
  },
  corporate: {
    Prepped: ['Interview questions agreed', 'Dress and branding guidance to interviewees'],
    Shot: ['Room tone recorded'],
  },
  brand: {
    Prepped: ['Treatment and shot list approved', 'Props and wardrobe confirmed'],
    'In post': ['Alternate cuts for social'],
  },
  music: {
    Prepped: ['Playback track and speaker arranged', 'Performance blocking planned'],
  },
  realestate: {
    Prepped: ['Property staged and clear on the day', 'Drone permission for the area'],
  },
  doc: {
    Confirmed: ['Contributor consent and releases'],
    'In post': ['Transcripts / paper edit'],
  },
  social: {
    Quoted: ['Platforms, lengths and aspect ratios agreed'],
    Prepped: ['Hooks for the first seconds planned', 'Captions and on-screen text planned'],
    Shot: ['Platform safe zones kept clear of key action'],
    'In post': ['A cut for each platform and aspect ratio', 'Captions burned in and checked'],
  },
  short: {
    Confirmed: ['Script locked', 'Cast confirmed, releases prepared'],
    Prepped: ['Table read or rehearsal held', 'Continuity notes ready'],
    Shot: ['Continuity photos taken'],
    'In post': ['Festival or platform delivery specs checked'],
  },
  vertical: {
    Prepped: ['Framing and safe zones agreed for 9:16', 'Camera or rig set up for vertical'],
    Shot: ['Key action kept inside the 9:16 safe area'],
    'In post': ['Exports at 1080 × 1920'],
  },
  series: {
    Confirmed: ['Episode list and shooting order agreed'],
    Prepped: ['Series bible and episode notes ready', 'Block schedule across episodes'],
    Shot: ['Continuity logged per episode'],
    'In post': ['Grade, titles and sound consistent across episodes'],
  },
  feature: {
    Confirmed: ['Cast and key crew contracts signed', 'Production insurance in place'],
    Prepped: [
      'Stripboard and shooting schedule done',
      'Daily call sheets planned',
      'Script supervisor booked',
    ],
    Shot: ['Daily production report filed'],
    'In post': ['Delivery specs confirmed (DCP, M&E, captions)'],
  },
};
