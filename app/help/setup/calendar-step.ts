/** The card that connects a calendar. */
import { signIn } from '../../cloudsync/registrations';
import { h, type Child } from '../../core/base/element';
import { reason } from '../../core/base/text';
import { calendar } from '../../core/native';
import { subscribe } from '../../core/store/database';
import { button } from '../../core/ui/components';
import { toast } from '../../core/ui/messages';
import { accountService, LINKS, type ServiceId } from '../../calendars/sync/links';
import { resumeTourAt } from '../tour/start';
import type { StepContext, TourStep } from '../tour/step';
import { revealSetting } from '../tutorials/hooks';
import './setup.css';

type Connect = typeof import('../../calendars/sync/connect');

const NAMES: Record<ServiceId, string> = {
  apple: 'This phone’s calendar',
  google: 'Google Calendar',
  microsoft: 'Outlook / Microsoft 365',
};

const isReady = (service: ServiceId): boolean =>
  service === 'apple' || signIn.available(service === 'google' ? 'google-calendar' : service);

const isLinked = (service: ServiceId): boolean =>
  (service === 'apple' ? LINKS.phone : LINKS.account).service() === service;

const linkedLine = (text: string): HTMLElement =>
  h('p', { class: 'status-line', 'data-state': 'synced' }, text);

export function calendarStep(): TourStep {
  let sync: Connect | null = null;
  return {
    title: 'Your calendar',
    text: `Two-way sync keeps a “Zarn bookings” calendar in your Google or Microsoft account${
      calendar.available() ? ', or in this phone’s Calendar app' : ''
    }. Bookings go there, and changes made there come back. Connect now, or do it here later. Apple Calendar and other apps can import a calendar file (Export once) or follow the live feed.`,
    go: 'settings',
    target: ['#page details[data-s="Calendar & email"]'],
    async before() {
      await revealSetting('Calendar & email')();
      // Loaded before the tap: a browser blocks a sign-in window that opens after a wait.
      sync = await import('../../calendars/sync/connect');
    },
    body: context => connectRows(sync, context),
  };
}

function connectRows(sync: Connect | null, context: StepContext): Child {
  const account = accountService();
  if (account)
    return linkedLine(
      `${NAMES[account]} is connected. Sync now and Disconnect are under Settings → Calendar & email.`,
    );
  if (!sync)
    return h(
      'p',
      { class: 'muted small' },
      'The sign-in could not be loaded. Connect here later, when you are online.',
    );
  const services: ServiceId[] = [
    ...(calendar.available() ? (['apple'] as const) : []),
    'google',
    'microsoft',
  ];
  const rows = h(
    'div',
    { class: 'setup-calendars' },
    services.map(service =>
      isLinked(service) ? linkedLine(`${NAMES[service]} is connected.`) : connectRow(service, sync, context),
    ),
  );
  refreshOnceLinked(rows, context);
  return rows;
}

let connecting = false;

/** After the return from Microsoft's sign-in page, the app finishes connecting while the card is shown. */
function refreshOnceLinked(rows: HTMLElement, { refresh }: StepContext): void {
  const stop = subscribe(() => {
    if (!rows.isConnected) return stop();
    if (connecting || !accountService()) return;
    stop();
    refresh();
  });
}

function connectRow(service: ServiceId, sync: Connect, context: StepContext): HTMLElement {
  const name = NAMES[service];
  const ready = isReady(service);
  const connect = button('Connect', () => connectTo(service, connect, sync, context), 'small', {
    'aria-label': `Connect ${name}`,
    disabled: !ready,
  });
  return h(
    'div',
    { class: 'line' },
    h(
      'div',
      null,
      h('b', null, name),
      !ready &&
        h(
          'p',
          { class: 'muted small' },
          `Not ready yet: sign-in for ${name} is still being set up for this copy of Zarn.`,
        ),
    ),
    connect,
  );
}

async function connectTo(
  service: ServiceId,
  control: HTMLButtonElement,
  { connectCalendar }: Connect,
  { index, refresh }: StepContext,
): Promise<void> {
  control.disabled = true;
  control.textContent = 'Connecting…';
  // Its sign-in leaves the page, and comes back into a fresh start.
  if (service === 'microsoft') resumeTourAt(index);
  connecting = true;
  try {
    await connectCalendar(service);
    if (isLinked(service)) toast(`${NAMES[service]} connected`);
  } catch (failure) {
    toast(reason(failure) || 'Could not connect');
  }
  connecting = false;
  resumeTourAt();
  refresh();
}
