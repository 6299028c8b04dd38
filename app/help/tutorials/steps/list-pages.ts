/** The tutorials of Crew, Equipment, Venues, Insurance and Me. */
import { T } from '../tutorial';

/**
 * None of the cards has a before hook, so nothing here opens a form or changes the page, and the
 * selectors can only find what is already rendered. That is why Roles, which describes a field in
 * a person's form, points at a button in the page head instead.
 */
export const crewSteps = [
  T(
    'Your crew',
    'The people you trust, and how to reach them. + Add takes a name, role, phone, email and rate, a link to their work, and your notes.',
    '.page-head',
  ),
  T(
    'Add from a link',
    'Did someone share their contact card with you? Paste its link or scan its code. You see the details before anything is added.',
    '#page .subactions',
  ),
  T(
    'Find someone',
    'Type a name or a role. Other names for a role work too: “DP” finds a director of photography.',
    '.search',
  ),
  T(
    'Filter by group, then by role',
    'Tap a group to see only its people. If they have different roles, a second row narrows it down. My roles holds the roles you typed yourself, and No role everyone without one.',
    '.chips',
  ),
  T(
    'Roles',
    'In a person’s form, tap Role to browse the roles by group or to search them. If one is missing, type it: it is kept under My roles for next time.',
    '.page-head .btn',
  ),
  T(
    'A person',
    'See their work, or call, text or email them. Their next bookings are listed below, and ✎ changes their details.',
    '.crew-card',
  ),
];

/**
 * Two selectors here depend on details that are easy to change elsewhere. The service log button
 * is found by how its aria-label begins, so rewording "Service log for" loses the target. Kits is
 * found as the tab that is the last child of its parent: a tab added after it would take over the
 * card, and another kind of element there would leave no match. Find an item passes two selectors
 * because its text covers both the search box and the rows below it.
 */
export const gearSteps = [
  T(
    'Items and kits',
    'Items are what you own. A kit is a set of them for one kind of shoot: tick it on a booking, and its equipment is added.',
    '.seg[role=tablist]',
  ),
  T(
    'Asset register, importing, sharing and adding',
    'The asset register is a spreadsheet for your insurer. Import… takes a list you already have, and lets you check its columns. Share… and Add from a link pass lists between workmates.',
    '.subactions',
  ),
  T(
    'Due for service',
    'Items that need a service now or soon, and warranties that are about to end.',
    '#page .warn',
  ),
  T('Totals', 'How many items you own, what they are worth, and how many are booked ahead.', '.figures'),
  T(
    'Find an item',
    'Search by name, serial number or place. The rows below show one category, or what is in one place.',
    '.search',
    '.chips',
  ),
  T(
    'An item',
    'How many you own, the serial number, the value and the next bookings. Tap 📍 when the item moves, and ✎ to change the rest.',
    '.gear-card',
  ),
  T(
    'Service log',
    'Note services, repairs and firmware updates here. With an interval under “Service every (months)” in the item’s form, Zarn reminds you of the next one.',
    'button[aria-label^="Service log for"]',
  ),
  T(
    'Kits',
    'Your kits, with their contents and notes. Here, + New kit builds another one. On a booking, + Save as kit keeps the equipment you chose there.',
    '.gear-bar [role=tab]:last-child',
  ),
];

/**
 * The cards cover both the list and the details of one venue, as their texts show with "In the
 * list" and "on this page". No step moves between the two, so which selectors find something
 * depends on the view that is open. Keep the wording true for the view in which each target
 * appears.
 */
export const venuesSteps = [
  T(
    'Places you shoot',
    'Each venue has its address, contact, equipment rules, permit and access notes. In the list, + Add saves a new one.',
    '.page-head',
  ),
  T('Find a venue', 'Type part of its name or address.', '.search'),
  T(
    'A venue',
    'Tap it for the details. When you book a shoot there, Zarn warns you if your equipment breaks the rules, and the call sheet carries the access notes.',
    '.venue-card',
  ),
  T('Map', 'Tap the map for directions in your maps app.', '.minimap'),
  T(
    'Equipment rules',
    '✓ is allowed, ? needs approval, and ✕ is not allowed. The venue’s form sets them.',
    '.perm-chips',
  ),
  T(
    'Details',
    'Access, parking, power and the nearest hospital also go on the call sheet. Permits, the contact and the day you last confirmed the rules are on this page too. Edit changes them all.',
    '#venue-access',
  ),
];

/**
 * Under-insured? states as a fact that the equipment is worth more than its cover, yet its target
 * is just a .warn inside #page. The card is therefore true only while that class marks this one
 * notice on the page. The same selector serves other warnings in the Field and Equipment
 * tutorials.
 */
export const insuranceSteps = [
  T(
    'Your policies',
    '+ Add keeps a policy’s number, cover, premium, renewal date and phone numbers, and a link to the document.',
    '.page-head',
  ),
  T(
    'Cover at a glance',
    'How many policies you have, what they cost a year, and what your equipment is worth.',
    '.figures',
  ),
  T(
    'Under-insured?',
    'Your equipment is worth more than your equipment cover. Talk to your insurer, or check the values on the Equipment page.',
    '#page .warn',
  ),
  T(
    'A policy',
    'Its cover, premium and renewal. 🚨 Claims calls the claims line, and 📄 Document opens the policy.',
    '#page .list .card',
  ),
];

/**
 * The texts quote button labels word for word, so they have to change together with the buttons.
 * In The code, the ellipsis belongs to the label and the full stop after it ends the sentence. The
 * selector .card.kv, without a space, needs both classes on one element.
 */
export const meSteps = [
  T(
    'Your card',
    'This is what you hand to others. It is made from your profile, like the details on your call sheets, quotes and invoices.',
    '.id-card',
  ),
  T(
    'QR code',
    'Contact card opens a page with your details. Phone contacts saves them to a phone, even without a connection. Website opens your site.',
    '.seg',
  ),
  T(
    'The code',
    'Let someone scan it with their phone. To send your details instead, use Share contact (.vcf) or 🔗 My card’s link….',
    '.qr',
  ),
  T('Contact lines', 'Your phone number, email and website. Tap one to try it.', '.card.kv'),
];
