/** The cards for the two-way links: a Google or Microsoft account, and the phone's own calendar. */
import { note } from '../../cloudsync/panel/parts';
import { SWITCH_ON } from '../../cloudsync/panel/wording';
import { signIn } from '../../cloudsync/registrations';
import { fmtTime } from '../../core/base/dates';
import { h, type Child } from '../../core/base/element';
import { OUTSIDE_LINK } from '../../core/base/links';
import { button, nameFor } from '../../core/ui/components';
import { buttonRow } from '../../core/ui/control-rows';
import { facts } from '../../core/ui/facts';
import { announce } from '../../core/ui/messages';
import { guardDoubleTap } from '../../core/ui/tap-guard';
import { connectCalendar, disconnectCalendar } from '../sync/connect';
import {
  accountService,
  LINKS,
  SERVICE_NAMES,
  type AccountService,
  type LinkName,
  type LinkState,
  type ServiceId,
} from '../sync/links';
import { syncCalendar } from '../sync/sync-calendar';
import { runOrToast, card } from './card';

/**
 * The `Record` type makes the compiler demand wording for every status, so a new one cannot appear
 * without text.
 */
const CAL_WORDS: Record<LinkState['status'], string> = {
  ok: 'Up to date',
  syncing: 'Updating…',
  'needs-auth': 'Paused: tap Sync now and sign in to carry on',
  error: 'Could not update',
  idle: 'Connected',
};

/**
 * Shows either the controls of the linked account or the two choices, never both. Another account
 * can therefore be picked here only after disconnecting the first.
 */
export function accountCard(): HTMLElement {
  const service = accountService();
  return card(
    'Two-way sync',
    note(
      'Keeps a “Zarn bookings” calendar in your account: bookings go to it, and date, time, title or location edits made there come back into Zarn.',
    ),
    service
      ? linkControls('account', service)
      : [
          note(
            'Sign in to your calendar account and tap Allow. Zarn only touches the “Zarn bookings” calendar it makes.',
          ),
          calChoice('google', 'Google Calendar', 'About once an hour Google asks again: tap Sync now here.'),
          calChoice(
            'microsoft',
            'Outlook / Microsoft 365',
            'Personal accounts work straight away; work accounts may need IT approval. About once a day, tap Sync now here.',
          ),
        ],
  );
}

export function phoneCard(): HTMLElement {
  // The account matters here only for the warning about duplicates, which needs both links to be
  // present. The phone link itself works with or without one.
  const [linked, account] = [LINKS.phone.service(), accountService()];
  const phone = card(
    SERVICE_NAMES.apple,
    note(
      'A “Zarn bookings” calendar in the Calendar app, kept in step both ways on this phone, with no sign-in. It can run beside an account above.',
    ),
    linked &&
      account &&
      h(
        'p',
        { class: 'warn mild' },
        `If your ${SERVICE_NAMES[account]} account is also in this phone’s Calendar app, you will see each booking twice there: once from each link. Keep the one you prefer.`,
      ),
    linked ? linkControls('phone', linked) : h('div', null, connectButton('apple', SERVICE_NAMES.apple)),
  );
  // `card` takes no attributes, so the marker is added afterwards. It becomes `data-svc`, the same
  // attribute that the account choices carry.
  phone.dataset.svc = 'apple';
  return phone;
}

function calChoice(service: AccountService, name: string, subline: string): HTMLElement {
  // Calendar access has its own sign-in registration for Google, under a different name from the
  // service. Microsoft uses the service name unchanged.
  const ready = signIn.available(service === 'google' ? 'google-calendar' : service);
  const notReady = [
    `Not ready yet: sign-in for ${name} is still being set up for Zarn. `,
    h('a', { href: SWITCH_ON, ...OUTSIDE_LINK }, 'For the Zarn publisher: how to switch it on'),
  ];
  // A service that is not ready stays visible: its name is muted, its button is disabled and the
  // note gives the reason instead of the usual hint.
  return h(
    'div',
    { class: 'calendar-choice', 'data-svc': service },
    h('b', { class: ready ? '' : 'muted' }, name),
    connectButton(service, name, ready),
    note(ready ? subline : notReady),
  );
}

/**
 * The button shares its focus key with "Sync now", which replaces it. "Connect" and "Disconnect" appear in each other's
 * place, so both ignore the second half of a double tap.
 */
const connectButton = (service: ServiceId, name: string, ready = true): HTMLElement =>
  guardDoubleTap(
    button(
      'Connect',
      () => runOrToast(() => connectCalendar(service)),
      service === 'apple' ? 'primary' : '',
      {
        'aria-label': `Connect ${name}`,
        'data-fk': `calendar:${service}`,
        disabled: !ready,
      },
    ),
  );

/**
 * Serves both cards. `which` selects the link to act on, while `service` supplies the name and the
 * focus key that "Connect" used before.
 */
function linkControls(which: LinkName, service: ServiceId): Child {
  // `syncNow` reads this same object again after the sync, so the announcement relies on the sync
  // updating it in place rather than replacing it.
  const { state } = LINKS[which];
  const name = SERVICE_NAMES[service];
  async function syncNow(): Promise<void> {
    // `which` limits the run to this card's link, so the other one is left alone. `interactive`
    // marks a run that the user started, the kind in which a paused link can ask for sign-in.
    await syncCalendar({ interactive: true, which });
    // This status line is built only for its text and never joins the page. The announcement thus
    // uses the same words as the card, for example the name followed by "Could not update" and the
    // error in brackets.
    announce(statusLine(name, state).textContent);
  }
  return [
    statusLine(name, state),
    state.status === 'error' && note('Your bookings are safe in Zarn. Tap Sync now to try again.'),
    buttonRow(
      button('Sync now', syncNow, '', {
        'aria-label': nameFor('Sync now', name),
        'data-fk': `calendar:${service}`,
      }),
      guardDoubleTap(
        button('Disconnect', () => runOrToast(() => disconnectCalendar(which)), '', {
          'aria-label': nameFor('Disconnect', name),
        }),
      ),
    ),
  ];
}

/**
 * Only two statuses get a state of their own: "ok" becomes "synced" and "error" stays "error",
 * while the rest leave it empty. The time appears only after a successful sync, and the error text
 * only while the status is "error", so an old value of either is not shown beside another status.
 */
const statusLine = (name: string, { status, error, at }: LinkState): HTMLElement =>
  h(
    'p',
    { class: 'status-line', 'data-state': status === 'ok' ? 'synced' : status === 'error' ? status : '' },
    `${name} — `,
    facts(CAL_WORDS[status], status === 'ok' && fmtTime(at)),
    status === 'error' && h('span', { class: 'calendar-error small' }, ` (${error})`),
  );
