/** Sample bookings at every stage, dated around today. Two of them clash over a camera. */
import { addDays } from '../../core/base/dates';
import type { Board, Booking, SceneStrip, Stakeholder } from '../../core/store/model';
import { withNewIds, withNewId } from './ids';
import type { SampleCrew, SampleGear, SampleVenues } from './resources';

const ids = (...records: { id: string }[]): string[] => records.map(({ id }) => id);

const lines = <T extends object>(...list: T[]): (T & { id: string })[] => list.map(withNewId);

const ticked = (...items: string[]): Record<string, number> =>
  Object.fromEntries(items.map(item => [item, 1]));

const allConfirmed = (crew: string[]): Pick<Booking, 'crew' | 'crewStatus'> => ({
  crew,
  crewStatus: Object.fromEntries(crew.map(id => [id, 'confirmed'])),
});

const nell: Stakeholder = {
  name: 'Nell Tarrant',
  role: 'Owner',
  phone: '07700 900233',
  email: 'nell@oakumstreet.example',
};
const anita: Stakeholder = {
  name: 'Anita Rosewell',
  role: 'Head of communications',
  phone: '07700 900415',
  email: 'anita.rosewell@quillmere.example',
};
const bea: Stakeholder = {
  name: 'Bea Loxley',
  role: 'Wedding planner',
  phone: '07700 900689',
  email: 'bea@loxleyweddings.example',
};

const BARN = {
  client: 'Maya Trevelyan',
  address: 'Combe Hollow Barn\nNettle Lane\nnear Frome BA11 9KV',
};

const scene = (
  number: string,
  heading: string,
  eighths: number,
  cast: string[],
  desc: string,
): Omit<SceneStrip, 'id'> => {
  const [ie = '', set = '', tod = ''] = heading.split(/\. | – /);
  return { type: 'scene', scene: number, ie, set, tod, dn: '', desc, cast, eighths, notes: '' };
};

const bakehouseBoard = (): Board => ({
  cast: ['NELL', 'SAM', 'FIRST CUSTOMER'],
  list: lines<Omit<SceneStrip, 'id'> | { type: 'banner'; text: string } | { type: 'break' }>(
    scene('2', 'INT. BAKERY – DAY', 3, ['NELL', 'SAM'], 'Hands shape the loaves; nobody speaks'),
    scene('3', 'INT. BAKERY – DAY', 2, ['SAM'], 'The ovens open and the steam catches the light'),
    scene(
      '4',
      'EXT. OAKUM STREET – DAY',
      2,
      ['NELL', 'FIRST CUSTOMER'],
      'Shutters up: somebody is waiting already',
    ),
    { type: 'banner', text: 'Lunch, and the shop to ourselves until 14:00' },
    scene('5', 'INT. SHOP – DAY', 5, ['NELL'], 'Nell tells how it began, at the table by the window'),
    scene('6', 'INT. SHOP – NIGHT', 2, ['NELL'], 'Chairs up, lights out, one loaf left'),
    { type: 'break' },
    scene('1', 'EXT. HARBOUR – NIGHT', 1, [], 'One lit window, before anyone else is up'),
  ) as Board['list'],
});

export function sampleBookings(
  today: string,
  { gear, crew, venues }: { gear: SampleGear; crew: SampleCrew; venues: SampleVenues },
) {
  const { camera, zoom, prime, key, pocketLights, microphone, recorder, drone } = gear;
  const { sound, focus, gaffer } = crew;
  const { bakehouse, office } = venues;
  const atOffice = { client: 'Quillmere Partners', address: office.address };
  const day = (count: number): string => addDays(today, count);
  const job = (record: Omit<Booking, 'id'>): Omit<Booking, 'id'> => ({
    stakeholders: [],
    crew: [],
    notes: '',
    ...record,
  });
  const twoLights = { gearQty: { [pocketLights.id]: 2 } };

  return withNewIds({
    brandFilm: job({
      title: 'Bakehouse brand film',
      client: 'Oakum Street Bakehouse',
      type: 'brand',
      date: day(2),
      start: '07:30',
      end: '17:00',
      status: 'Prepped',
      venueId: bakehouse.id,
      address: bakehouse.address,
      stakeholders: [
        nell,
        { name: 'Jonah Brice', role: 'Marketing', phone: '', email: 'jonah@oakumstreet.example' },
      ],
      crew: ids(sound, focus),
      crewStatus: { [sound.id]: 'confirmed', [focus.id]: 'asked' },
      crewCall: { [sound.id]: '07:30', [focus.id]: '07:00' },
      gear: ids(camera, zoom, key, pocketLights, microphone, recorder),
      ...twoLights,
      checks: ticked(
        'confirmed:deposit-received',
        'confirmed:booking-in-the-calendar',
        'confirmed:crew-asked-and-confirmed',
        'confirmed:venue-confirmed-permits-requested',
        'confirmed:insurance-certificate-sent',
        'confirmed:hires-booked',
        'prepped:shot-list-storyboard-done',
        'prepped:treatment-and-shot-list-approved',
      ),
      shots: lines(
        { text: 'Close on Nell’s hands, flour in the side light', done: false, scene: '2' },
        { text: 'Oven door from inside the dark, steam rolling out', done: false, scene: '3' },
        { text: 'The street wide, shutters rising, first customer in frame', done: false, scene: '4' },
      ),
      rentals: lines({
        item: 'Motorised slider, 1.2 m',
        from: 'Lockyard Camera Hire',
        cost: 85,
        pickup: day(1),
        return: day(3),
        booked: 'yes' as const,
      }),
      deliverables: lines(
        { name: 'Main film, 16:9', duration: '90 s', due: day(23), status: 'Planned' },
        { name: 'Three cuts for social, 9:16', duration: '15 s each', due: day(27), status: 'Planned' },
      ),
      board: bakehouseBoard(),
      notes:
        'The second bake goes in at 08:15 and won’t wait for us: be lit by eight. Flour hangs in the air, so lens caps on between shots.',
    }),
    interviews: job({
      title: 'Leadership interviews',
      ...atOffice,
      type: 'corporate',
      date: day(2),
      start: '19:00',
      end: '21:00',
      status: 'Quoted',
      stakeholders: [anita],
      gear: ids(camera, pocketLights, microphone),
      ...twoLights,
      checks: ticked(
        'enquiry:brief-received-objectives-audience-deliverables',
        'enquiry:budget-range-known',
        'quoted:quote-estimate-sent',
      ),
    }),
    wedding: job({
      title: 'Maya & Elliot’s wedding',
      ...BARN,
      type: 'wedding',
      date: day(9),
      endDate: day(11),
      start: '10:00',
      end: '22:00',
      status: 'Confirmed',
      stakeholders: [bea],
      crew: ids(focus),
      gear: ids(camera, prime, drone),
      checks: ticked('confirmed:deposit-received'),
    }),
    recce: job({
      title: 'Recce at Combe Hollow',
      ...BARN,
      date: today,
      start: '10:00',
      end: '14:00',
      status: 'Confirmed',
      gear: ids(camera, prime),
      breakMinutes: 30,
      breakNote: 'Soup at the farm shop, with Bea',
      notes:
        'Stand where the vows will be and see where the sun falls. Ask about power for the band, and where everyone goes if it rains.',
    }),
    headshots: job({
      title: 'Team headshots',
      ...atOffice,
      date: day(-12),
      start: '08:00',
      end: '17:00',
      status: 'Delivered',
      ...allConfirmed(ids(gaffer)),
      gear: ids(camera, key, pocketLights),
      ...twoLights,
      breakMinutes: 45,
    }),
    festival: job({
      title: 'Festival highlights',
      client: 'Hollowmoor Folk Festival',
      address: 'Hollowmoor Showground\nMoor Road\nnear Wells BA5 9KV',
      date: day(-20),
      endDate: day(-19),
      start: '11:00',
      end: '23:00',
      status: 'Delivered',
      ...allConfirmed(ids(sound, focus)),
      gear: ids(camera, zoom, drone),
      breakMinutes: 60,
    }),
    mewsHouse: job({
      title: 'Mews house walkthrough',
      client: 'Gadwall Lettings',
      address: '5 Saddler’s Mews\nBristol BS8 9KV',
      date: day(-33),
      start: '09:00',
      end: '12:00',
      status: 'Delivered',
      gear: ids(camera, drone),
      breakMinutes: 15,
    }),
    pottery: job({
      title: 'Tableware product shots',
      client: 'Ashlode Pottery',
      address: 'Unit 7, Ropewalk Yard\nBristol BS3 9KV',
      type: 'brand',
      date: day(-4),
      start: '09:00',
      end: '15:00',
      status: 'In post',
      ...allConfirmed(ids(gaffer)),
      gear: ids(camera, key),
      media: lines(
        { label: 'A001', d1: true, d2: true, off: true, ver: true, clr: true },
        { label: 'A002', d1: true, d2: true, off: false, ver: true, clr: false },
      ),
      deliverables: lines({ name: 'Product reel for the web shop', due: day(3), status: 'Sent for review' }),
      licences: lines({ kind: 'Music', title: 'Slow Wheel', licence: 'ML-204816', source: '', cost: 0 }),
    }),
  });
}
export type SampleBookings = ReturnType<typeof sampleBookings>;
