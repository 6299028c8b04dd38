/** A short look around, for when the set-up walkthrough can't be loaded. */
import { runTour } from './run';
import type { TourStep } from './step';

export const lookAround = (from: number): unknown => runTour(STEPS, { remember: true, from });

const STEPS: TourStep[] = [
  {
    title: 'Welcome to Zarn',
    text: 'Your whole production in one deck: bookings, crew, kit, venues, insurance, field tools and timecode notes. This takes about a minute, and you can skip it at any time.',
  },
  {
    title: 'The Rolodex',
    text: 'Spin it to change sections: drag it, tap ▲ ▼, use the arrow keys, or scroll on it.',
    go: 'bookings',
    target: ['.binder'],
  },
  {
    title: 'Bookings',
    text: 'Tap a date for its day, then a booking for its address, contacts, crew and kit. Shoots of several days span them all.',
    go: 'bookings',
    target: ['.bk-month .page-head', '.page-head'],
  },
  {
    title: 'Equipment & kits',
    text: 'Log everything you own, with quantities. Make kits for your usual shoots, and tick one on a booking to load its gear.',
    go: 'gear',
    target: ['.seg[role=tablist]', '.page-head'],
  },
  {
    title: 'Venues',
    text: 'Keep each place’s rules, permits, contacts and map pin. A booking warns you when its kit breaks a venue’s rules.',
    go: 'venues',
    target: ['.page-head'],
  },
  {
    title: 'Field tools',
    text: 'Sun and golden hour, Polaris, white balance, a noise meter and a range finder.',
    go: 'field',
    target: ['.seg.tools'],
  },
  {
    title: 'Timecode notes',
    text: 'Sync once to the camera’s timecode, and every note is stamped with it. Link a laptop to write on both.',
    go: 'tcnotes',
    target: ['.page-head'],
  },
  {
    title: 'Settings',
    text: 'General has your display, your profile and this tour. The rest covers templates, billing and hours, calendars, field tools, your PIN, installing, and storage: your data stays on this device until you link one.',
    go: 'settings',
    target: ['.page-head'],
  },
];
