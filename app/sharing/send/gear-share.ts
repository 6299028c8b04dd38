/** The "Share equipment" sheet. */
import { h, type Child } from '../../core/base/element';
import { count, groupBy } from '../../core/base/text';
import { db } from '../../core/store/database';
import type { GearItem } from '../../core/store/model';
import { qtyOf } from '../../core/store/queries';
import { button, choiceRow as choiceButtons, labelled } from '../../core/ui/components';
import { selfDrawn } from '../../core/ui/redraw';
import { sheet, sheetFoot } from '../../core/ui/sheet';
import { linkPanel, type LinkPanelOptions } from '../../qr/link-panel';
import { catOf } from '../../resources/gear/categories';
import { sortedByCategory } from '../../resources/gear/inventory';
import { GEAR_MAX } from '../documents/limits';
import { checkRow } from './check-row';
import { selectedGear, summaryOf, tickedSummary, type GearSelection, type GearScope } from './gear-choice';
import { gearLink, SHARE_IN_PARTS, type GearChoice } from './gear-snapshot';
import { LinkTooLongError, reportLinkFailure } from './link';
import { mailBody } from './mail-body';

const SCOPES: [GearScope, string][] = [
  ['all', 'Whole list'],
  ['kit', 'A kit'],
  ['pick', 'Pick items'],
];

/**
 * The controls change `selection`, `onSelection` clears the result to match, and `makeLink` turns
 * the selection into a link on request. They share `attempts`, the button and the result area.
 */
export function openGearShare(): void {
  // Preselects the first kit, so that switching to "A kit" has one to show straight away.
  const selection: GearSelection = { scope: 'all', kitId: db.kits[0]?.id, picked: new Set() };
  const summary = h('p', { role: 'status' });
  const makeButton = button('🔗 Make the link', makeLink, 'primary');
  const foot = sheetFoot(summary, makeButton);
  foot.classList.add('share-make');
  const result = h('div', { class: 'stack link-result', 'aria-live': 'polite' });
  // Raised by each new link and by each change of the selection. A run of `makeLink` whose number
  // is no longer the latest must leave the sheet alone.
  let attempts = 0;

  // Called without content, it empties the result and takes the `answered` class off the footer
  // again.
  function showResult(...content: Node[]): void {
    result.replaceChildren(...content);
    // Use a class, because WebKit doesn't re-evaluate `:has(+ :not(:empty))` on the footer when the result changes.
    foot.classList.toggle('answered', content.length > 0);
  }

  /** Removes the link, or drops the one being made, since it no longer matches the selection. */
  function onSelection(summarise = (choice: GearChoice) => summaryOf(selection.scope, choice)): void {
    const choice = selectedGear(selection);
    // Outdates a link still in the making, which will then return without showing anything.
    attempts++;
    showResult();
    summary.textContent = summarise(choice);
    // Also enables the button again if a run had disabled it, because an outdated run returns
    // before doing so itself.
    makeButton.disabled = !choice.items.length;
    // Undoes what showing a link did: with the link gone, making one is the main action again.
    makeButton.classList.add('primary');
  }

  // Puts the message where the link would be, so an earlier link can't stay beside a refusal.
  function refuse(message: string): void {
    const alert = h('p', { class: 'warn', role: 'alert' }, message);
    showResult(alert);
    alert.scrollIntoView({ block: 'nearest' });
  }

  async function makeLink(): Promise<void> {
    const attempt = ++attempts;
    // Looks the items up at the time of the press, so that edits made since the sheet opened are
    // in the link.
    const choice = selectedGear(selection);
    const { length } = choice.items;
    // Another window has deleted the chosen items.
    if (!length) return onSelection();
    // The limit itself is allowed: with a limit of 2,000, a list of 2,000 goes on and one of 2,001
    // is refused. This happens before the button is disabled, so the button stays usable.
    if (length > GEAR_MAX)
      return refuse(
        `One link carries ${GEAR_MAX.toLocaleString()} items at most, and this is ${length.toLocaleString()}. ${SHARE_IN_PARTS}`,
      );
    // Prevents a second press from starting the same link again. Changing the selection is still
    // possible and lifts this.
    makeButton.disabled = true;
    try {
      const link = await gearLink(choice);
      // Leaves the button as it is, since `onSelection` has set it for the new selection, which
      // may be empty.
      if (attempt !== attempts) return;
      const { box, elements } = linkPanel(link, panelOptions(choice));
      showResult(...elements);
      // "Copy link" is now the one filled button.
      makeButton.classList.remove('primary');
      // Focuses without scrolling, and leaves it to the next line to move the sheet just as far as
      // the result needs.
      box.focus({ preventScroll: true });
      result.scrollIntoView({ block: 'nearest' });
    } catch (error) {
      if (attempt !== attempts) return;
      // The user can act on this one by choosing less, so it stays in the sheet with its advice.
      // Other failures become a toast.
      if (error instanceof LinkTooLongError) refuse(error.message);
      else reportLinkFailure(error);
    }
    // Reached only by the latest run, after success or failure, so the user can try again.
    makeButton.disabled = false;
  }

  // Each draw first clears the link and renews the summary, so changing the scope or the kit needs
  // only `redraw`. A tick calls `onSelection` directly instead, which keeps the list of checkboxes
  // in place. Created after the footer and the result, because drawing uses both.
  const chooser = selfDrawn(h('div', { class: 'stack' }), redraw => {
    onSelection();
    return selectionControls(selection, redraw, () => onSelection(tickedSummary));
  });
  sheet('Share equipment', [
    h(
      'p',
      null,
      'A read-only page for a workmate: they can read and print the list, and add the items to their own Zarn. It is a one-off copy, so later changes here do not reach them.',
    ),
    h(
      'p',
      { class: 'warn mild small' },
      h('b', null, 'Serial numbers and values go with it'),
      ', with each item’s category, quantity, where it is kept, purchase and warranty dates, service interval, firmware and notes. Its service log and your bookings do not. Everything is inside the link itself, so nothing is stored online, and anyone who has the link can read it: send it only to people you would hand that list to.',
    ),
    chooser,
    foot,
    result,
  ]);
}

function selectionControls(selection: GearSelection, redraw: () => void, onTick: () => void): Child {
  // Offers "A kit" only if there is one.
  const scopes = SCOPES.filter(([scope]) => scope !== 'kit' || db.kits.length);
  return [
    choiceButtons('What to share', 'scope', scopes, selection.scope, scope => {
      // Set before redrawing, because the new controls are built from `selection`.
      selection.scope = scope;
      redraw();
      // Safari doesn't focus a button that is clicked.
      document.querySelector<HTMLElement>(`.sheet [data-fk="scope:${scope}"]`)?.focus();
    }),
    selection.scope === 'kit' && kitSelect(selection, redraw),
    selection.scope === 'pick' && itemChecks(selection.picked, onTick),
  ];
}

/**
 * Takes the whole selection rather than an id, since it writes the chosen kit back into it.
 */
function kitSelect(selection: GearSelection, onChange: () => void): HTMLElement {
  const onchange = (): void => {
    // `select` is declared further down, which works because this runs only once the user changes
    // it.
    selection.kitId = select.value;
    onChange();
  };
  const select = h(
    'select',
    { 'data-fk': 'kit', onchange },
    db.kits.map(({ id, name }) => h('option', { value: id, selected: id === selection.kitId }, name)),
  );
  return labelled('Kit', select);
}

/**
 * Works on the set that `selection` holds, so a tick reaches `selectedGear` without being passed
 * along.
 */
function itemChecks(picked: Set<string>, onTick: () => void): HTMLElement {
  // A label reads like "Panel ×3 S/N P-1". A quantity of 1 and a missing serial number are left
  // out.
  const row = (item: GearItem): HTMLElement =>
    checkRow(
      [
        item.name,
        qtyOf(item) > 1 && ` ×${qtyOf(item)}`,
        item.serial && [' ', h('em', null, `S/N ${item.serial}`)],
      ],
      picked.has(item.id),
      checked => {
        // Updates the set before `onTick`, which counts what is in it.
        if (checked) picked.add(item.id);
        else picked.delete(item.id);
        onTick();
      },
    );
  return h(
    'div',
    { class: 'share-checks' },
    [...groupBy(sortedByCategory(db.gear), catOf)].map(([category, items]) => [
      h('h3', null, category),
      items.map(row),
    ]),
  );
}

/**
 * Only a chosen kit brings a title, so an empty one selects the wording for a list.
 */
function panelOptions({ items, title }: GearChoice): LinkPanelOptions {
  // If the name is empty, the subject is just "Equipment list", without "from".
  const { name } = db.profile;
  const what = title ? `the “${title}” kit` : 'my equipment list';
  return {
    label: 'Link to the equipment list',
    title: title || 'Equipment list',
    subject: title ? `Kit: ${title}` : `Equipment list${name && ` from ${name}`}`,
    // Counts entries here and not units as the footer does: a kit of one panel with quantity 3 is
    // "1 item".
    body: link =>
      mailBody([
        'Hi,',
        `Here is ${what} from Zarn (${count(items.length, 'item')}), with serial numbers and values:`,
        link,
        'Open it to read or print the list, or to add the items to your own Zarn. It is a copy from today.',
      ]),
    qr: 'A workmate can scan this to open the list on their phone',
    tooLong:
      'This link is too long for a QR code. Share one kit or fewer items to get one, or send the link.',
  };
}
