/** The sample crew, equipment, venues and policies. All phone numbers and sites are fictional. */
import { addDays } from '../../core/base/dates';
import type { CrewPerson, GearItem, Kit, Policy, Venue } from '../../core/store/model';
import { withNewIds, withNewId } from './ids';

const item = (
  name: string,
  category: string,
  value: number,
  location: string,
  more: Partial<GearItem> = {},
): Omit<GearItem, 'id'> => ({ name, category, value, serial: '', qty: 1, notes: '', location, ...more });

export const sampleGear = (today: string) =>
  withNewIds({
    camera: item('Full-frame cinema camera', 'Camera', 4800, 'Camera case', {
      serial: 'CFB-0047193',
      serviceEvery: 6,
      log: [
        { date: addDays(today, -40), kind: 'clean', note: 'Two specks, only seen at f/16', cost: 45 },
        { date: addDays(today, -95), kind: 'firmware', note: 'Steadier autofocus on faces' },
      ].map(withNewId),
    }),
    zoom: item('24–70 mm f/2.8 zoom', 'Lens', 1900, 'Camera case'),
    prime: item('35 mm f/1.4 prime', 'Lens', 1250, 'Camera case'),
    key: item('300 W daylight LED with softbox', 'Lighting', 820, 'Van'),
    pocketLights: item('Pocket RGB light', 'Lighting', 130, 'Van', { qty: 4 }),
    microphone: item('Short shotgun microphone', 'Audio', 640, 'Audio bag'),
    recorder: item('Four-channel field recorder', 'Audio', 720, 'Audio bag'),
    tripod: item('Carbon tripod with fluid head', 'Support', 890, 'Van'),
    drone: item('Folding drone, 4K', 'Drone', 1450, 'Studio'),
    monitor: item('7-inch on-camera monitor', 'Monitoring', 380, 'Camera case'),
  });
export type SampleGear = ReturnType<typeof sampleGear>;

const person = (record: Omit<CrewPerson, 'id'>): Omit<CrewPerson, 'id'> => ({
  phone: '',
  email: '',
  notes: '',
  ...record,
});

export const sampleCrew = () =>
  withNewIds({
    sound: person({
      name: 'Priya Sandhar',
      role: 'Sound Recordist',
      phone: '07700 900318',
      email: 'priya@sandharsound.example',
      link: 'https://sandharsound.example',
      rate: 380,
      rateUnit: 'day',
    }),
    focus: person({
      name: 'Tomasz Wielgosz',
      role: '1st AC',
      phone: '07700 900527',
      email: 'tomasz@wielgosz.example',
      link: 'https://wielgosz.example',
      rate: 340,
      rateUnit: 'day',
    }),
    gaffer: person({
      name: 'Dele Akinbode',
      role: 'Gaffer',
      phone: '07700 900764',
      link: 'https://akinbodelighting.example',
      rate: 360,
      rateUnit: 'day',
    }),
    editor: person({
      name: 'Carys Penhallow',
      role: 'Editor',
      email: 'carys@penhallowedits.example',
      link: 'https://penhallowedits.example',
      rate: 45,
      rateUnit: 'hour',
    }),
  });
export type SampleCrew = ReturnType<typeof sampleCrew>;

export function sampleKits(gear: SampleGear): Omit<Kit, 'id'>[] {
  const { camera, zoom, prime, key, pocketLights, microphone, recorder, tripod, drone, monitor } = gear;
  return [
    {
      name: 'Interview set',
      description: 'Soft light and clean sound for one or two people',
      gear: [camera, zoom, key, pocketLights, microphone, recorder, tripod].map(({ id }) => id),
      gearQty: { [pocketLights.id]: 2 },
      notes: '',
    },
    {
      name: 'Car and rolling shots',
      description: 'From the chase car and from the air',
      gear: [camera, prime, drone, monitor].map(({ id }) => id),
      notes: '',
    },
  ];
}

export const sampleVenues = (today: string) =>
  withNewIds<'bakehouse' | 'office', Omit<Venue, 'id'>>({
    bakehouse: {
      name: 'Oakum Street Bakehouse',
      type: 'Retail / restaurant',
      address: '14 Oakum Street\nBristol BS1 6KV',
      geo: { lat: 51.4491, lon: -2.5923 },
      contact: 'Nell Tarrant',
      phone: '07700 900233',
      email: '',
      perms: {
        tripods: 'allowed',
        lighting: 'allowed',
        flash: 'ask',
        haze: 'no',
        drones: 'ask',
        generators: 'no',
        dollies: 'allowed',
        audio: 'allowed',
        pyro: 'no',
      },
      rules:
        'Hair tied back and sleeves rolled up behind the counter\nNo cables across the shop door once it opens at 08:00\nThe back door stays clear: it is the fire exit',
      permit: 'Not needed',
      permitNotes: 'Private premises. Nell’s written permission is with the contract.',
      access: 'Side gate in the lane, open from 07:00. No steps.',
      parking: 'Loading bay outside until 08:00, then the car park behind the church.',
      power: 'Two sockets by the counter are on a circuit of their own. The rest belongs to the ovens.',
      checked: addDays(today, -20),
      notes: '',
    },
    office: {
      name: 'Quillmere House',
      type: 'Office / corporate',
      address: '3rd floor, 18 Lantern Street\nBristol BS1 4KV',
      geo: { lat: 51.4527, lon: -2.5969 },
      contact: 'Anita Rosewell',
      phone: '07700 900415',
      email: 'anita.rosewell@quillmere.example',
      perms: {
        tripods: 'allowed',
        lighting: 'ask',
        flash: 'no',
        haze: 'no',
        drones: 'no',
        generators: 'no',
        dollies: 'ask',
        audio: 'ask',
        pyro: 'no',
      },
      rules: 'No screens or whiteboards in shot\nCases stay inside the rooms, not in the corridor',
      permit: 'Required',
      permitNotes: 'Building management wants the request five working days ahead.',
      access: 'Sign in at reception with photo ID. The goods lift runs until 18:00.',
      parking: 'Two visitor bays in the basement, booked through reception.',
      power: '',
      checked: addDays(today, -200),
      notes: '',
    },
  });
export type SampleVenues = ReturnType<typeof sampleVenues>;

export const samplePolicies = (today: string): Omit<Policy, 'id'>[] => [
  {
    type: 'Equipment',
    provider: 'Cordwain Mutual',
    policy: 'CM-EQ-208841',
    cover: 15_000,
    premium: 312,
    renewal: addDays(today, 21),
    phone: '020 7946 0181',
    claims: '020 7946 0182',
    link: '',
    notes: 'Worldwide, hired-in equipment up to 5,000. Not covered in an unattended van overnight.',
  },
  {
    type: 'Public Liability',
    provider: 'Cordwain Mutual',
    policy: 'CM-PL-208842',
    cover: 5_000_000,
    premium: 118,
    renewal: addDays(today, 200),
    phone: '020 7946 0181',
    claims: '',
    link: '',
    notes: '',
  },
];
