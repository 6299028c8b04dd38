/** The sync status in its three places: the menu's status block, its storage row, and the dot on the menu button. */
import { h } from '../core/base/element';
import { joinWithDots } from '../core/base/text';
import { cloud } from '../core/store/cloud';
import { unsavedReason } from '../core/store/database';

interface Row {
  word: string;
  dot?: 'amber' | 'red';
  headline: (name: string) => string;
  line: () => string;
}

const SAFE = 'Your changes are safe on this device.';

const SYNC = {
  off: {
    word: 'Local',
    headline: () => 'Kept on this device only',
    line: () => 'No cloud storage is linked. Storage, sync & backups, below, links one.',
  },
  synced: {
    word: 'Synced',
    headline: name => `Synced with ${name}`,
    line: () => 'Everything is up to date.',
  },
  saving: {
    word: 'Saving…',
    dot: 'amber',
    headline: name => `Saving to ${name}…`,
    line: () => 'Your changes are being copied.',
  },
  'needs-permission': {
    word: 'Sign in',
    dot: 'amber',
    headline: name => `${name} needs you to sign in again`,
    line: () => `Tap here to open Storage, sync & backups, then tap Sign in again. ${SAFE}`,
  },
  error: {
    word: 'Sync error',
    dot: 'red',
    headline: name => `Could not sync with ${name}`,
    line: () => joinWithDots(cloud.error, SAFE),
  },
  'file-permission': {
    word: 'Allow access',
    dot: 'amber',
    headline: name => `Zarn needs your permission to use ${name} again`,
    line: () => `Tap here to open Storage, sync & backups, then tap Allow access again. ${SAFE}`,
  },
  unsaved: {
    word: 'Not saved',
    dot: 'red',
    headline: () => 'Your latest changes are not saved on this device',
    line: unsavedReason,
  },
} satisfies Record<string, Row>;

function currentRow(): Row {
  const { status, adapter } = cloud;
  if (unsavedReason()) return SYNC.unsaved;
  if (status === 'needs-permission' && adapter?.id === 'file') return SYNC['file-permission'];
  return SYNC[status] ?? SYNC.off;
}

/** The status block is a button only while the user has something to act on. */
function statusBlock(active: boolean): HTMLElement | null {
  const there = document.getElementById('menuStatus');
  if (!there || (there.tagName === 'BUTTON') === active) return there;
  const block = active
    ? h('button', { type: 'button', id: 'menuStatus', class: 'menu-status' })
    : h('div', { id: 'menuStatus', class: 'menu-status' });
  const focused = document.activeElement === there;
  block.append(...there.childNodes);
  there.replaceWith(block);
  if (focused) document.querySelector<HTMLElement>('#menu .menu-row:not([hidden])')?.focus();
  return block;
}

const setText = (element: Element | null | undefined, text: string): void => {
  if (element && element.textContent !== text) element.textContent = text;
};

export function paintCloud(): void {
  const { adapter } = cloud;
  const status = unsavedReason() ? 'error' : cloud.status;
  const name = adapter?.label ?? 'your storage';
  const row = currentRow();
  const headline = row.headline(name);

  setText(document.getElementById('cloudLabel'), row.word);
  document.getElementById('cloudBtn')?.setAttribute('data-state', status);

  const block = statusBlock(status !== 'synced' && status !== 'off');
  block?.setAttribute('data-state', status);
  setText(document.getElementById('menuStatusTitle'), headline);
  setText(document.getElementById('menuStatusText'), row.line());
  // Hidden copies of the texts keep the block's height constant, so that a status change doesn't move the menu.
  const rooms = block?.querySelectorAll('.menu-room') ?? [];
  [SYNC.synced, SYNC.saving].forEach((each, at) => {
    const [title, line] = rooms[at]?.children ?? [];
    setText(title, adapter ? each.headline(name) : '');
    setText(line, adapter ? each.line() : '');
  });

  const button = document.getElementById('menuBtn');
  if (!button) return;
  const label = row.dot ? `Menu. ${headline}` : 'Menu';
  button.dataset.state = status;
  if (row.dot) button.dataset.dot = row.dot;
  else delete button.dataset.dot;
  button.title = label;
  button.setAttribute('aria-label', label);
}
