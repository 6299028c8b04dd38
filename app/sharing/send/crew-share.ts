/** The "Share with crew" sheet. */
import { hasScheduled } from '../../bookings/board';
import { fmtShort } from '../../core/base/dates';
import { h } from '../../core/base/element';
import type { Booking } from '../../core/store/model';
import { current, endOf } from '../../core/store/queries';
import { sheet, sheetFoot } from '../../core/ui/sheet';
import { crewMail } from '../../paperwork/callsheet/crew-mail';
import { linkPanel, type LinkPanelOptions } from '../../qr/link-panel';
import { checkRow } from './check-row';
import { PARTS, savedLinkParts, saveLinkParts, type CrewLinkParts } from './crew-parts';
import { crewLink } from './crew-snapshot';
import { reportLinkFailure } from './link';
import { mailBody } from './mail-body';

/**
 * Opens the sheet and starts a first link without waiting for a tap. The checkboxes, the panel's
 * wording and `makeLink` share the one `parts` object, which each tick changes in place.
 */
export function openCrewShare(booking: Booking): void {
  const parts = savedLinkParts();
  const result = h('div', { class: 'stack link-result' });
  const foot = sheetFoot();
  // The number of the latest run of `makeLink`. A run keeps its own number and compares it after
  // waiting, to learn whether a newer one has started.
  let attempts = 0;

  // Rebuilds the panel from the booking and the ticks as they are at that moment. With an empty
  // link it shows the panel without a link to copy, scan or send.
  const show = (link: string): void =>
    result.replaceChildren(...linkPanel(link, { ...panelOptions(current(booking), parts), foot }).elements);

  // Two quick ticks start runs 2 and 3. If run 2 finishes last, its number no longer equals
  // `attempts`, so its link is dropped and that of run 3 stays.
  async function makeLink(): Promise<void> {
    const attempt = ++attempts;
    // Keep the height, or the sheet would scroll under the user's finger when the QR code goes.
    result.style.minHeight = `${result.offsetHeight}px`;
    // The old link may still hold a part that was just unticked.
    show('');
    try {
      // Hands over a copy, so that a tick made while the link is being packed can't change what
      // this run was given.
      const link = await crewLink(booking, { ...parts });
      if (attempt === attempts) show(link);
    } catch (error) {
      // An outdated run fails silently, since a newer one will report for itself. After a failure
      // of the latest run the panel keeps its empty link.
      if (attempt === attempts) reportLinkFailure(error);
    }
  }

  // Leaves out the row for scenes when none are scheduled. The saved choice for it stays in
  // `parts` and is written back unchanged with the others.
  const offered = PARTS.filter(({ key }) => key !== 'scenes' || hasScheduled(current(booking)));
  sheet(`Share with crew · ${booking.title ?? ''}`, [
    h(
      'p',
      null,
      'A read-only page for your cast and crew: the dates, call times, schedule and location, and whatever you tick below. Crew who use Zarn can add the shoot to their own Bookings from it.',
    ),
    h(
      'p',
      { class: 'muted small' },
      'Prices, rates, budgets, quotes, invoices, kit values and your booking notes are never included. Everything is inside the link itself, so there is no server and nothing is stored online. Anyone who has the link can read it, so send it to your cast and crew only. If plans change, send a new link: an old one keeps showing what it had.',
    ),
    h(
      'div',
      { class: 'share-checks', role: 'group', 'aria-label': 'What the link includes' },
      offered.map(({ key, label }) =>
        checkRow(label, parts[key], checked => {
          // Has to come first, because both saving and `makeLink` read `parts`.
          parts[key] = checked;
          saveLinkParts(parts);
          void makeLink();
        }),
      ),
    ),
    result,
    foot,
  ]);
  void makeLink();
}

function panelOptions(booking: Booking, parts: CrewLinkParts): LinkPanelOptions {
  const { title = '', date } = booking;
  const scenes = parts.scenes && hasScheduled(booking);
  // A shoot that ends on its first day gets one date instead of a range.
  const days = endOf(booking) > date ? `${fmtShort(date)} to ${fmtShort(endOf(booking))}` : fmtShort(date);
  // The first two entries don't depend on a tick, so the sentence below has something on both
  // sides of its "and". With the rest off it reads "times and the location".
  const contents = [
    'times',
    'the location',
    parts.crew && 'who is on',
    scenes && 'the scenes for each day',
    parts.shots && 'what we are shooting',
  ].filter(Boolean);
  // Names a part only if it is ticked and has content, as unticking an empty list would not
  // shorten the link. If none qualifies, the advice is just to send the link.
  const longParts = [
    scenes && 'the scenes',
    parts.shots && booking.shots?.length && 'the shot list',
    parts.kit && booking.gear?.length && 'the equipment list',
  ].filter(Boolean);
  const summary = `Here is everything for ${title} on ${days}: ${contents.slice(0, -1).join(', ')} and ${contents.at(-1)}.`;
  return {
    label: 'Link for the crew',
    title: `Shoot info: ${title}`,
    ...crewMail(booking),
    mailLabel: '✉ Email the crew',
    subject: `Shoot info: ${title} — ${fmtShort(date)}`,
    body: link => mailBody(['Hi all,', summary, link, "If plans change I'll send a new link."]),
    qr: 'Crew can scan this to open it on their phone',
    tooLong: longParts.length
      ? `This link is too long for a QR code. Untick ${longParts.join(' or ')} to get one, or send the link.`
      : 'This link is too long for a QR code. Send the link instead.',
  };
}
