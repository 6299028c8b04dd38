/** The Insurance section: policies by renewal date, their phone numbers, and a warning if equipment is underinsured. */
import { fmtDate, todayISO } from '../../core/base/dates';
import { h } from '../../core/base/element';
import { OUTSIDE_LINK, safeUrl, telUrl } from '../../core/base/links';
import { db } from '../../core/store/database';
import type { Policy } from '../../core/store/model';
import { inMoney, totalValue } from '../../core/store/queries';
import { iconButton, kv, nameFor, pill } from '../../core/ui/components';
import { facts, summaryFigures } from '../../core/ui/facts';
import type { Field } from '../../core/ui/form/field';
import { openRecordForm } from '../../core/ui/form/record-form';
import { guarded } from '../../core/ui/guarded';
import type { Section } from '../../core/ui/section';
import { listHead, nothingYet } from '../list-page';
import { byRenewal, COVER_TYPES, equipmentCover, renewalOf, timeLeft, yearlyPremiums } from './policies';

/**
 * The keys are checked against `Policy`, so a renamed property fails to compile here.
 */
const FIELDS: Field<keyof Policy>[] = [
  { key: 'type', label: 'Type of cover', required: true, list: COVER_TYPES },
  { key: 'provider', label: 'Provider / broker', required: true },
  { key: 'policy', label: 'Policy number' },
  { key: 'cover', label: 'Sum insured / limit', type: 'number' },
  { key: 'premium', label: 'Annual premium', type: 'number' },
  { key: 'renewal', label: 'Renewal / expiry date', type: 'date' },
  { key: 'phone', label: 'Provider phone', type: 'tel' },
  { key: 'claims', label: 'Claims line', type: 'tel' },
  {
    key: 'link',
    label: 'Link to policy document',
    type: 'url',
    wide: true,
    placeholder: 'Share link from your cloud drive',
  },
  { key: 'notes', label: 'Notes / exclusions', type: 'textarea' },
];

/**
 * A policy with an id is edited. Without one, as from the add buttons, the form starts empty and
 * adds a new record.
 */
const editPolicy = (policy: Partial<Policy> = {}): void =>
  openRecordForm('insurance', policy, { title: policy.id ? 'Edit policy' : 'Add policy', fields: FIELDS });

/**
 * Builds one card, leaving out whatever the policy lacks: the pill without a valid renewal date,
 * and the row of links without a phone number, claims line or usable document link. `today` is
 * passed in so that all cards and the cover total use the same day.
 */
const policyCard = (policy: Policy, today: string): HTMLElement => {
  // `policy` is renamed to `number` because the parameter already has that name.
  const { id, type, provider, policy: number, cover, premium, phone, claims, notes } = policy;
  const renewal = renewalOf(policy);
  // Stays an empty string without a valid date, so `timeLeft` never has to count days from an
  // empty value.
  const left = renewal && timeLeft(renewal, today);
  // The document button depends on this result and not on the stored text, so a link that
  // `safeUrl` turns into an empty value gets no button.
  const link = safeUrl(policy.link);
  // Names the policy in the labels of its buttons, which would otherwise sound the same on every
  // card. A missing type or provider leaves no stray comma.
  const which = [type, provider].filter(Boolean).join(', ');
  // `outside` adds extra link attributes. Only the document link passes them; the phone links stay
  // plain.
  const way = (words: string, href: string, outside = {}): HTMLElement =>
    h('a', { class: 'btn ghost small', href, ...outside, 'aria-label': nameFor(words, which) }, words);
  return h(
    'li',
    { class: 'card', 'data-id': id },
    h(
      'div',
      { class: 'card-head' },
      h(
        'div',
        null,
        h('b', null, type),
        h('p', { class: 'muted small' }, facts(provider, number && `#${number}`)),
      ),
      left && pill(left.words, left.tone),
      iconButton('✎', nameFor('Edit policy', which), () => editPolicy(policy), {
        'data-fk': `edit:${id}`,
      }),
    ),
    kv(
      ['Cover', inMoney(cover)],
      ['Premium', inMoney(premium) && `${inMoney(premium)} / yr`],
      ['Renews', fmtDate(renewal)],
    ),
    (phone || claims || link) &&
      h(
        'div',
        { class: 'actions quiet' },
        phone && way('📞 Provider', telUrl(phone)),
        claims && way('🚨 Claims', telUrl(claims)),
        link && way('📄 Document', link, OUTSIDE_LINK),
      ),
    notes && h('p', { class: 'muted as-typed' }, notes),
  );
};

/**
 * Appends the heading, the figures, any warning and then the cards. The section doesn't redraw
 * itself: each call reads the database once and adds to `page`.
 */
function render(page: HTMLElement): void {
  const policies = db.insurance;
  const today = todayISO();
  page.append(listHead('Insurance', editPolicy));
  if (!policies.length) {
    page.append(
      nothingYet(
        'Keep policy numbers, claims lines and renewal dates in one place — handy when a client or venue asks for your certificate.',
        'Add a policy',
        editPolicy,
      ),
    );
    // Stops before the totals, so an empty list shows neither zero figures nor an underinsurance
    // warning, even when equipment is logged.
    return;
  }

  // Adds up the logged gear, including items without any booking or policy.
  const kitValue = db.gear.reduce((sum, item) => sum + totalValue(item), 0);
  // Leaves out expired policies and other types of cover, while the premium total below includes
  // every policy.
  const cover = equipmentCover(policies, today);
  page.append(
    summaryFigures(
      [policies.length, 'policies'],
      [inMoney(yearlyPremiums(policies)), 'premiums / yr'],
      [inMoney(kitValue), 'kit value logged'],
    ),
  );
  // Equal amounts give no warning. With $10,800 of kit, cover of $5,000 warns and $10,800 doesn't.
  // Kit worth 0 never warns, and kit with no equipment policy in force does, as the cover is then
  // 0.
  if (kitValue > 0 && cover < kitValue)
    page.append(
      h(
        'p',
        { class: 'warn' },
        `⚠ Active equipment cover (${inMoney(cover)}) is below the value of logged kit (${inMoney(kitValue)}).`,
      ),
    );
  // Shown whether or not there is a warning, so that a missing warning isn't read as proof of
  // cover. The cards follow, with the next renewal first.
  page.append(
    h(
      'p',
      { class: 'muted small' },
      'Zarn only compares the figures you entered. It cannot tell whether a loss would be paid: your policy and your insurer decide that.',
    ),
    h(
      'ul',
      { class: 'list cards' },
      byRenewal(policies).map(policy =>
        guarded(policy.type, () => policyCard(policy, today), { tag: 'li', open: () => editPolicy(policy) }),
      ),
    ),
  );
}

export const insurance: Section = { id: 'insurance', label: 'Insurance', icon: '🛡️', render };
