/** The cards of the set-up walkthrough. All of them together are read in three minutes. */
import { button } from '../../core/ui/components';
import { h, type Child } from '../../core/base/element';
import '../../core/ui/hooks';
import { toast } from '../../core/ui/messages';
import { PIN_MAX, PIN_MIN } from '../../core/ui/pin';
import { enabled } from '../../lock/config';
import { showAll } from '../../resources/crew/navigation';
import { tourSeen } from '../tour/start';
import type { StepContext, TourStep } from '../tour/step';
import { revealSetting } from '../tutorials/hooks';
import { calendarStep } from './calendar-step';
import { profileStep } from './profile-step';
import { addSamples, removeSamples, samplesPresent } from './samples';

const lockedHow = (): string => {
  if (!enabled()) return 'Zarn locks with a PIN.';
  return `Zarn is locked with ${tourSeen() ? 'your PIN' : 'the PIN you just set'}.`;
};

export const setupSteps = (): TourStep[] => [
  {
    title: 'Welcome to Zarn',
    text: 'Your whole production in one deck: bookings, crew, kit, venues, insurance, field tools and timecode notes. In three minutes, have a look round, add your details and your calendar, and try things on two sample people.\nSkip leaves at any point. To come back: Settings → General → About Zarn → Take the tour.',
  },
  {
    title: 'Your PIN',
    text: `${lockedHow()} Your work and sign-ins on this device are encrypted whenever Zarn is locked, in the background or closed.\nA forgotten PIN can’t be got back: you would erase this device and restore from your cloud storage or a backup, so keep one current.\nSettings → Security changes the PIN (${PIN_MIN} to ${PIN_MAX} digits) and when it locks, adds fingerprint or face unlock, and can erase the device after 10 wrong PINs (off unless you turn it on).`,
  },
  {
    title: 'The Rolodex',
    text: 'Spin it to move between sections: drag it, tap ▲ ▼, use the arrow keys or scroll on it. It slides away as you scroll down a page, and comes back as you scroll up.',
    go: 'bookings',
    target: ['.binder', '#rolodex'],
  },
  {
    title: 'What is in the deck',
    text: 'Bookings: your calendar and, for each shoot, its call sheet, stripboard, crew link, hours, quote and invoice.\nCrew, Equipment, Venues, Insurance: your lists.\nMe: your contact card.\nField: sun, Polaris, white balance, noise and range tools.\nTC Notes: notes stamped with the camera’s timecode.\nSettings: the rest.\nThe magnifier at the top searches everything. The menu ☰ has Tutorial for this page.',
  },
  profileStep('You', 'These go on your call sheets, quotes, invoices and contact card.', [
    ['Full name', 'name'],
    ['Business name', 'business'],
  ]),
  profileStep(
    'How clients reach you',
    'These go on your documents and contact card. The crew link also shows them to the people on your shoots.',
    [
      ['Phone', 'phone', { type: 'tel' }],
      ['Email', 'email', { type: 'email' }],
    ],
  ),
  profileStep(
    'Your website',
    'Your site, showreel or portfolio, for your documents and, as a QR code, your contact card. A job title, where you’re based and a short bio can wait: Settings → General → Profile.',
    // Users rarely type "https://", and `type="url"` would reject the address without it.
    [['Website', 'website', { inputMode: 'url', placeholder: 'https://…' }]],
  ),
  {
    title: 'Where they live',
    text: 'Settings → General → Profile holds all you just entered. The Me section shows it as a contact card with a QR code.',
    go: 'settings',
    target: ['#page details[data-s="Profile"]'],
    before: revealSetting('Profile'),
  },
  calendarStep(),
  {
    title: 'Two sample people',
    text: 'Just added, to show a role, a rate, phone and email, and the bookings someone is on. A booking picks its crew from this list, and their rates price the quote.',
    go: 'crew',
    target: ['.crew-card[data-id="sample-talent"]', '.crew-card'],
    async before() {
      showAll();
      addSamples();
      await window.huvoRedrawn?.();
    },
  },
  {
    title: 'Removing someone',
    text: '✎ edits the person. Delete, at the bottom of the form, removes them after one question.',
    go: 'crew',
    target: ['.crew-card[data-id="sample-talent"] .icon-btn', '.crew-card .icon-btn'],
  },
  {
    title: 'Keep the samples?',
    text: 'They stay on the Crew page until you remove them, with ✎ then Delete or here.\nThat’s the set-up done. On any page, the menu ☰ has Tutorial for this page, whose first card leads to all Other pages…',
    body: sampleRemover,
  },
];

function sampleRemover({ refresh }: StepContext): Child {
  if (!samplesPresent()) return h('p', { class: 'muted' }, 'The samples have been removed.');
  return h(
    'div',
    null,
    button('🗑 Remove the samples', async () => {
      if (await removeSamples()) toast('Samples removed');
      refresh();
    }),
  );
}
