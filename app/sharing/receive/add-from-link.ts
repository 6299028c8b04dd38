/**
 * The sheet that takes a pasted or scanned link. "Add to my Zarn" on a public page only reaches the app in the same
 * browser, so this is the way into a Home Screen app and the shells.
 */
import { h } from '../../core/base/element';
import { reason } from '../../core/base/text';
import { SITE } from '../../core/settings';
import { button } from '../../core/ui/components';
import { oneAtATime } from '../../core/ui/load';
import { busy, toast } from '../../core/ui/messages';
import { sheet } from '../../core/ui/sheet';
import type { Scanner } from '../../qr/scanner';
import { readShared } from '../documents/read';
import { NOT_OPENED, notOpened } from './parked';
import { ready } from './ready';
import { loadPreview } from './share-add';

export function openAddFromLink(): void {
  // Set when the sheet closes. Work that finishes later checks it before it moves the focus or
  // opens a preview.
  let gone = false;
  const box = h('textarea', {
    rows: 4,
    'aria-label': 'The shared Zarn link',
    placeholder: `${SITE}…`,
    autocapitalize: 'off',
  });
  // `h` skips false values.
  box.spellcheck = false;
  const message = h('p', { class: 'warn', role: 'alert', hidden: true });
  // A scanned text is put into the box and then handled like a pasted one, so a refused code stays
  // visible there and can be edited.
  const camera = cameraBox(text => {
    box.value = text;
    void show(true);
  });

  // Returns null so that `prepare` can hand a refusal on as "no preview", which stops `show`
  // without a separate error path.
  function refuse(sentence: string): null {
    message.textContent = sentence;
    message.hidden = false;
    if (!gone) box.focus();
    return null;
  }

  /** Loads the preview while the sheet is still open, so that a failure doesn't lose the link. */
  const prepare = oneAtATime(async (scanned: boolean) => {
    message.hidden = true;
    if (!box.value.trim()) return refuse('Paste the link first, or scan its QR code.');
    // A link that can't be read is refused with the error's own reason and leaves `snap` null,
    // which skips the loading. A preview that fails to load gets the fixed sentence instead.
    const snap = await readShared(box.value, { scanned }).catch((error: unknown) => refuse(reason(error)));
    return snap && busy('Opening the link…', loadPreview(snap)).catch(() => refuse(NOT_OPENED));
  });

  async function show(scanned = false): Promise<void> {
    const preview = await prepare(scanned);
    // Closing the sheet during the wait cancels the preview, even if it loaded successfully.
    if (!preview || gone) return;
    close();
    await ready().then(preview).catch(notOpened);
  }

  async function paste(): Promise<void> {
    // Null marks a refused read and is kept apart from an empty string, because the two get
    // different messages.
    const text = await navigator.clipboard.readText().catch(() => null);
    if (text === null) {
      toast('Zarn may not read the clipboard here: paste into the box instead');
      box.focus();
    } else if (!text.trim()) toast('The clipboard is empty');
    else {
      box.value = text.trim();
      await show();
    }
  }

  function scan(): Promise<void> {
    message.hidden = true;
    return camera.start();
  }

  const { close } = sheet(
    'Add from a link',
    [
      h(
        'p',
        null,
        'Did someone share a booking, their contact card or an equipment list with you from Zarn? Paste the link here, or scan its QR code. You see what it holds before anything is added.',
      ),
      h('div', { class: 'stack' }, box, message),
      h(
        'div',
        { class: 'actions link-ways' },
        button('Show what it holds', () => show(), 'primary'),
        !!navigator.clipboard?.readText && button('📋 Paste', paste),
        !!navigator.mediaDevices?.getUserMedia && button('📷 Scan a QR code', scan),
      ),
      camera.el,
      h(
        'p',
        { class: 'muted small' },
        'Nothing is sent anywhere: the booking, card or list is inside the link itself.',
      ),
    ],
    {
      dismissOnBackdrop: false,
      // Stopping here also cancels a camera that is still loading, which would otherwise start
      // after the sheet is gone.
      onClose() {
        gone = true;
        camera.stop();
      },
    },
  );
  box.focus();
}

/** Holds at most one running scanner. `stop` also cancels a start that is still loading. */
function cameraBox(onCode: (text: string) => void): Scanner & { start: () => Promise<void> } {
  const el = h('div', { class: 'stack link-camera' });
  let running: Scanner | undefined;
  // Raised by each stop, and so by each start, which stops first. A start compares it with its own
  // copy after waiting to learn whether it has been overtaken.
  let turn = 0;

  function stop(): void {
    turn++;
    running?.stop();
    running = undefined;
    // This must be read before the elements are removed, because removing a focused button loses
    // the focus. The sheet then takes it, which keeps keyboard users inside.
    const hadFocus = el.contains(document.activeElement);
    el.replaceChildren();
    if (hadFocus) el.closest<HTMLElement>('.sheet')?.focus();
  }

  async function start(): Promise<void> {
    stop();
    const mine = turn;
    const qr = await busy('Opening the camera…', import('../../qr/scanner')).catch(() => null);
    // With two quick starts, the first holds 1 and the second raises `turn` to 2. The first then
    // gives up here, and only the second creates a scanner.
    if (mine !== turn) return;
    if (!qr) return toast('The camera could not be opened here');
    running = qr.scanner(
      text => {
        // The camera goes off before the text is passed on, so it doesn't keep running while the
        // link is read.
        stop();
        onCode(text);
      },
      { hint: 'Point the camera at the QR code on their screen', instead: 'Paste the link instead.' },
    );
    el.append(running.el, button('Stop the camera', stop, 'small'));
    el.scrollIntoView({ block: 'nearest' });
  }

  return { el, start, stop };
}
