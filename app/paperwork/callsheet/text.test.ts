/*
 * Checks the plain-text call sheet as a reader receives it, from a full sheet to an almost empty
 * one. Each test fills the store, because `callSheetText` takes the venue, crew and profile from
 * there and only the booking as its argument. Expected dates go through the app's own formatters,
 * so they follow the machine's language.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { fmtLong, fmtShort } from '../../core/base/dates';
import { replace } from '../../core/store/database';
import { blank } from '../../core/store/model';
import { FIVE_DAYS, ONE_DAY, shoots } from './fixtures/shoots';
import { callSheetText } from './text';

beforeEach(() => {
  // The remark after the sun times depends on the device's time zone, so the zone is fixed here.
  vi.stubEnv('TZ', 'Europe/London');
  replace(shoots());
});
afterEach(() => vi.unstubAllEnvs());

// The pattern keeps each sun label and replaces what follows, up to the next dot or line end, with
// "…". The scenes' pages add up in eighths: 1 3/8 and 2/8 are 11 + 2 = 13, or 1 5/8.
test('a full sheet as text', () => {
  // The sun times are checked elsewhere, and their form depends on the machine's language.
  expect(callSheetText(ONE_DAY).replace(/(Sunrise|ends|hour from|Sunset) [^·\n]*[^·\s]/g, '$1 …'))
    .toBe(`CALL SHEET — Spring campaign (Harbour Coffee)
${fmtLong('2031-06-10')}  ·  v2
General call: 07:30
Lunch: 12:30
Wrap (planned): 18:00

LOCATION
Venue: The Old Mill
Address: 4 Mill Lane, Bristol
Access: Side door
Parking: Two vans in the yard
Power: 32 A by the stairs
Nearest hospital: Royal Infirmary
Venue rules: No haze. No tape on floors; Quiet after 18:00
Breaks: 30 min approved · agreed by e-mail

SCHEDULE
—  Pick up keys
07:30  Crew call
09:00  First shot

SUN
Sunrise … · Golden hour ends … · Golden hour from … · Sunset …
Weather: 14°C, showers

CREW
Ana Ruiz — Sound · call 07:00 · 07700 900201 · ana@example.com
Ben Okafor — crew · call 07:30
Cleo Marsh — Make-up · call 07:30 · cleo@example.com

ON SET / CONTACTS
Priya Shah · Brand lead · 07700 900300
Priya from 09:00
Talent from 10:00

KIT
Camera: 1 · Lighting: 3 · Other: 1
Rented: Dolly (Grip House), Hazer

Dress code / bring: All black
Emergency contact: Sam · 07700 900999

NOTES
Radio channel 4
Invoice goes to head office.

SCENES
Day 1 · ${fmtLong('2031-06-10')} · 1 5/8 pages
Sc 1  INT  Roastery — Beans drop — DAY  1 3/8 pg  Cast 1, 3
Sc —  EXT  Yard — Dusk  2/8 pg
Cast: 1 Barista · 3 Customer

Produced by Mara Lind · Lind Films · 07700 900100`);
});

// LOCATION and CREW keep their headings without any content. The other headed sections disappear.
test('an empty sheet as text', () => {
  replace(blank());
  expect(callSheetText({ id: 'b', title: 'Recce', date: '2031-06-10' })).toBe(
    `CALL SHEET — Recce\n${fmtLong('2031-06-10')}\n\nLOCATION\n\nCREW\n(no crew assigned)\n\nProduced by Zarn`,
  );
});

// "head office" comes from the booking's notes, the only notes that the `notes` flag governs.
test('sections that are switched off are left out, but the emergency contact stays', () => {
  const include = { scenes: false, sun: false, rules: false, contacts: false, kit: false, notes: false };
  const text = callSheetText({ ...ONE_DAY, callSheet: { ...ONE_DAY.callSheet, include } });
  expect(text).not.toMatch(/SCENES|SUN|Venue rules|Priya|KIT|head office/);
  expect(text).toContain('Emergency contact: Sam');
});

test('notes that repeat the instructions are written once, and several days date each line', () => {
  const text = callSheetText({ ...FIVE_DAYS, notes: 'Radio channel 4' });
  // The blank line straight after the instruction shows that no second copy follows it.
  expect(text).toContain('NOTES\nRadio channel 4\n\n');
  expect(text).toContain(`\n${fmtShort('2031-06-17')} 12:00  First shot\n`);
});

// Central European Time is based on 15° east. A venue at 13.4° is close to that and gets no
// remark; one at -3.7° is almost 19° away and gets a short one; -74° is about six hours off by the
// sun and gets the warning about local time.
test.each([
  ['in the same zone', 13.4, /Sunset [^(]+$/],
  ['in the same zone, far from its meridian', -3.7, /Sunset .* \([^,]+\)$/],
  ['in another zone', -74, /Sunset .* \(.+, not the venue’s local time\)$/],
])('sun times of a venue %s', (_, lon, line) => {
  vi.stubEnv('TZ', 'Europe/Madrid');
  replace({ ...shoots(), venues: [{ id: 'mill', geo: { lat: 41, lon } }] });
  // Takes the whole sun line, so that each pattern's `$` tests how the line ends.
  expect(/^Sunrise.*/m.exec(callSheetText(ONE_DAY))?.[0]).toMatch(line);
});
