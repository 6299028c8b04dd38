/** A booking's call sheet page: its state, the ways to send it, and the sheet itself, which is edited in place. */
import { editedNow } from '../../bookings/edited-now';
import type { Navigate } from '../../bookings/navigation';
import { fmtShort } from '../../core/base/dates';
import { h, type Child } from '../../core/base/element';
import { changeRecord, db } from '../../core/store/database';
import type { Booking } from '../../core/store/model';
import { backBtn, button } from '../../core/ui/components';
import { facts } from '../../core/ui/facts';
import { toast } from '../../core/ui/messages';
import { guardDoubleTap } from '../../core/ui/tap-guard';
import { forecastLine } from '../../field/forecast-views';
import { locationFor } from '../../field/location';
import '../paper.css';
import { noNameWarning, warningBox } from '../warnings';
import { renderDoc } from './document';
import { cancelEdit, startEdit, type Editor } from './editor';
import { dateLabel } from './labels';
import { commitDraft, isEditing, openEditor } from './open-draft';
import './page.css';
import { markSent, sendActions } from './send';
import { sheetState, STATE_LABEL, type SheetState } from './state';
import { sheetOf } from './stored-sheet';

/**
 * `status` goes into the `data-state` attribute of the status line. "none" and "draft" look the
 * same here and are told apart by their label.
 */
const STATE_LOOK: Record<SheetState, { icon: string; status: string }> = {
  none: { icon: '📝', status: '' },
  draft: { icon: '📝', status: '' },
  sent: { icon: '✅', status: 'synced' },
  changed: { icon: '⚠', status: 'error' },
};

export function callSheetPage(booking: Booking, go: Navigate): HTMLElement {
  // A draft of another booking is saved and closed before this page is drawn. After this,
  // `openEditor` gives this booking's editor or null, so the page can't show someone else's draft.
  // With no editor open, the call does nothing.
  if (!isEditing(booking.id)) commitDraft();
  const editor = openEditor();
  // Navigating with no changes draws the current view again, which picks up whether an editor is
  // open now.
  const redraw = (): void => go({});
  const back = (): void => {
    // Saved before the navigation, so the booking page is drawn from the new version of the sheet.
    commitDraft();
    go({ view: 'booking', id: booking.id });
  };
  return h(
    'div',
    { class: 'cs-page callsheet-page view' },
    h(
      'div',
      { class: editor ? 'page-head editing' : 'page-head' },
      backBtn('Booking', back),
      h('div', { class: 'actions' }, editButtons(booking, !!editor, redraw)),
    ),
    h(
      'div',
      null,
      h('h1', null, 'Call sheet'),
      h('p', { class: 'muted' }, facts(booking.title, dateLabel(booking, fmtShort))),
    ),
    stateLine(booking, !!editor),
    editor ? editMode(booking, editor, redraw) : viewMode(booking),
  );
}

function editButtons(booking: Booking, editing: boolean, redraw: () => void): Child {
  const action = (label: string, run: () => unknown, look: string, key: string): HTMLElement =>
    guardDoubleTap(
      button(
        label,
        () => {
          // The order matters: `run` opens or closes the editor, and the redraw reads that state
          // to choose between the two modes.
          run();
          redraw();
        },
        look,
        { 'data-fk': key },
      ),
    );
  // "Edit sheet" and "Done" take each other's place. They share a focus key, and a double tap must not press both.
  return editing
    ? [action('Cancel', cancelEdit, '', 'cs-cancel'), action('✓ Done', commitDraft, 'primary', 'cs-edit')]
    : action('✎ Edit sheet', () => startEdit(booking), isReady(booking) ? '' : 'primary', 'cs-edit');
}

/** Sending is the next step once something has been filled in or the sheet went out as it was, and editing until then. */
const isReady = (booking: Booking): boolean => sheetState(booking) !== 'none';

function stateLine(booking: Booking, editing: boolean): HTMLElement {
  const sheet = sheetOf(booking);
  const state = sheetState(booking);
  const { icon, status } = STATE_LOOK[state];
  // For a sheet that was never sent this is not a usable date, so the text below includes it only
  // when `sentAt` is set.
  const sent = new Date(sheet.sentAt).toLocaleString(undefined, { dateStyle: 'medium', timeStyle: 'short' });
  // "Mark as sent" is offered for a draft or a changed sheet, and not during editing, when the
  // draft on screen may differ from what is stored. A sheet in state "none" is ruled out by
  // `isReady`.
  return h(
    'div',
    { class: 'cs-state' },
    h(
      'p',
      { class: 'status-line', 'data-state': status },
      facts(
        `${icon} ${STATE_LABEL[state]}${sheet.sentAt ? ` on ${sent}` : ''}`,
        !!sheet.version && `v${sheet.version}`,
      ),
    ),
    !editing &&
      state !== 'sent' &&
      isReady(booking) &&
      button('Mark as sent', () => markSent(booking.id), 'small'),
  );
}

/**
 * The sheet's own fields and the call times come from the editor's draft, and the rest from the
 * booking. A change made elsewhere can therefore appear during editing without overwriting what
 * was typed.
 */
const editMode = (booking: Booking, { cs, crewCall, touch }: Editor, redraw: () => void): Child => [
  h(
    'p',
    { class: 'hint' },
    'Change anything directly on the sheet: times, the schedule, who is on set, weather, the emergency contact, instructions, and each person’s call time. Done saves a new version.',
  ),
  h('div', { class: 'cs-paper editing' }, renderDoc(booking, { cs, crewCall, edit: { touch, redraw } })),
];

/**
 * Either a name or a business is enough to avoid the warning. The document is drawn with `inApp`,
 * without `edit`, so this mode offers no fields.
 */
const viewMode = (booking: Booking): Child => [
  !db.profile.name && !db.profile.business && warningBox(noNameWarning('call sheet')),
  forecastLine(locationFor(booking), booking.date, { onUse: weather => addForecast(booking.id, weather) }),
  sendActions(booking, isReady(booking)),
  h('div', { class: 'cs-paper' }, renderDoc(booking, { inApp: true })),
  h(
    'p',
    { class: 'hint' },
    'The sheet is built from the booking, venue, crew and hired people, kit, rentals and the sun for the day, plus what you add with Edit sheet. Print uses this device’s print dialog (save as PDF there too); Save PDF makes a file for the share sheet; Web page makes a file that opens on any phone.',
  ),
];

function addForecast(id: string, weather: string): void {
  // Works on the stored record and not on the booking the page was drawn with, which may be older
  // by the time the forecast is tapped.
  const saved = changeRecord('bookings', id, stored => {
    // Adding the same forecast again must not turn a sent sheet into a changed one.
    if (stored.callSheet?.weather === weather) return;
    // The version is carried over as it is, while the new `editedAt` goes with the changed
    // weather: a sheet sent as v2 then reads as changed, still at v2. Weather that was typed
    // before is replaced, not added to.
    stored.callSheet = { ...sheetOf(stored), weather, editedAt: editedNow(stored.callSheet) };
  });
  if (saved) toast('Forecast added to the sheet');
}
