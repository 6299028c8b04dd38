/** The user's profile panel. Each input saves on blur. */
import { h } from '../../core/base/element';
import { joinWithDots } from '../../core/base/text';
import { changeSetting, db } from '../../core/store/database';
import type { Profile } from '../../core/store/model';
import { currency } from '../../core/store/queries';
import { labelled } from '../../core/ui/components';
import { toast } from '../../core/ui/messages';
import { saveWhenLeft } from '../../core/ui/save-when-left';

/**
 * The fields that the form can edit; the time of the last change isn't one of them.
 */
type Key = Exclude<keyof Profile, 'updatedAt'>;

/**
 * Stores one field, and tells the user when a new money sign also changes the look of existing
 * amounts. The sign is read through `currency()` before and after the change, so the order of
 * these steps matters.
 */
function save(key: Key, typed: string): void {
  const before = currency().trim();
  changeSetting('profile', profile => {
    // Amounts follow the money sign as it is, so "CHF " keeps its space.
    profile[key] = key === 'currency' ? typed.trimStart() : typed.trim();
  });
  // Both sides are trimmed for the comparison. Going from "CHF" to "CHF " is stored but brings no
  // message, while going from "$" to "CHF " does, provided some booking has a quote or an invoice.
  const sign = currency().trim();
  if (sign !== before && db.bookings.some(({ quote, invoice }) => quote || invoice))
    toast(`All your quotes and invoices now show ${sign}, earlier ones too`);
}

/** @param autocomplete what the browser may fill in by itself */
const line = (key: Key, label: string, autocomplete: string, more: object = {}): HTMLElement =>
  labelled(
    label,
    saveWhenLeft(h('input', { type: 'text', autocomplete, value: db.profile[key], ...more }), typed =>
      save(key, typed),
    ),
  );

const wide = (field: HTMLElement): HTMLElement => h('div', { class: 'wide' }, field);

/**
 * Inputs take their values from `db.profile` when the panel is drawn. The bio is wired up
 * separately because `line` makes only single-line inputs, but it goes through the same `save`.
 */
export const profilePanel = (): HTMLElement =>
  h(
    'div',
    { class: 'stack' },
    h('p', { class: 'muted' }, 'Your own details, for whatever you send to clients and crew.'),
    h(
      'div',
      { class: 'fields' },
      line('name', 'Full name', 'name'),
      line('business', 'Business name', 'organization'),
      line('title', 'Job title', 'organization-title', { placeholder: 'e.g. Videographer' }),
      line('phone', 'Phone', 'tel', { type: 'tel' }),
      wide(line('email', 'Email', 'email', { type: 'email' })),
      // Users rarely type "https://", and `type="url"` would reject the address without it.
      wide(line('website', 'Website', 'url', { inputMode: 'url' })),
      line('location', 'Based in', 'address-level2'),
      line('currency', 'Money sign', 'off', { placeholder: '$', maxLength: 5 }),
      wide(
        labelled(
          'Short bio',
          saveWhenLeft(h('textarea', { rows: 3, value: db.profile.bio }), typed => save('bio', typed)),
        ),
      ),
    ),
  );

/**
 * With neither a name nor a business the joined text is empty, and the fallback words appear
 * instead.
 */
export const profileState = (): string =>
  joinWithDots(db.profile.name, db.profile.business) || 'Not filled in yet';
