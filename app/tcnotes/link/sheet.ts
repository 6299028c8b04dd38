/** The sheet that links another device: each of the two shows a code, which the other one scans. */
import { h, nodes, type Child } from '../../core/base/element';
import { button } from '../../core/ui/components';
import { copyText } from '../../core/ui/copy-text';
import { toast } from '../../core/ui/messages';
import { fill, redrawKeeping } from '../../core/ui/redraw';
import { sheet } from '../../core/ui/sheet';
import '../../qr/link-panel.css';
import { scanner, type Scanner } from '../../qr/scanner';
import { qrSvg } from '../../qr/svg';
import { acceptAnswer, acceptOffer, createOffer, link, onChange, onMessage, unlink } from './connection';
import './sheet.css';

export function openLink(): void {
  /** Whether this sheet started the attempt. One from an earlier sheet can't be finished, because its code is gone. */
  let began = false;
  let camera: Scanner | null = null;
  let connected = link.status === 'connected';
  /** Aborted when the user starts again or closes the sheet. */
  let attempt = new AbortController();

  const step = h('p', { class: 'link-state', role: 'status' });
  const area = h('div', { class: 'stack link-area' });
  const body = h('div', { class: 'stack' });

  function draw(): void {
    const content = link.status === 'connected' ? linkedView() : startView();
    redrawKeeping(body, () => fill(body, nodes(content)));
    // The pressed button may be gone. Without a focus, the sheet would miss the next key.
    if (document.activeElement === document.body) body.closest<HTMLElement>('.sheet')?.focus();
  }

  function startView(): Child {
    const { status, error } = link;
    const waiting = status !== 'idle';
    return [
      error && h('p', { class: 'warn' }, error),
      h(
        'p',
        { class: 'small muted' },
        'Links this device directly to another one running Zarn on the same Wi‑Fi or hotspot, with no account and no internet needed. One device shows a code, the other scans it, then they swap.',
      ),
      step,
      area,
      waiting &&
        !began &&
        h('p', { class: 'link-again' }, 'The link started earlier was not finished. Start again:'),
      (!waiting || !began) &&
        h(
          'div',
          { class: 'actions center' },
          button('Show a code', showOwnCode, began ? '' : 'primary'),
          button('Scan a code', scanFirstCode),
        ),
      began &&
        status === 'offering' &&
        !camera &&
        area.hasChildNodes() &&
        h(
          'p',
          { class: 'small muted' },
          'Code shown. Scan it with the other device, then tap “Next: scan the reply”.',
        ),
      began &&
        status === 'answering' &&
        h('p', { class: 'small muted' }, 'Waiting for the first device to scan the reply…'),
    ];
  }

  function stopCamera(): void {
    camera?.stop();
    camera = null;
  }

  function show(words: string, ...content: Child[]): void {
    step.textContent = words;
    area.replaceChildren(...nodes(content));
    draw();
  }

  function begin(): void {
    // The code of an unfinished attempt is gone, so nobody can answer it.
    if (link.status !== 'idle') unlink();
    attempt.abort();
    attempt = new AbortController();
    began = true;
    stopCamera();
    show('');
  }

  /** Waits for one step of linking. Returns undefined if it failed (the user is then told) or if the user started again. */
  async function result<T>(work: Promise<T>, words: string): Promise<T | undefined> {
    const { signal } = attempt;
    const before = step.textContent;
    step.textContent = words;
    try {
      const value = await work;
      return signal.aborted ? undefined : value;
    } catch (error) {
      if (signal.aborted) return undefined;
      step.textContent = before;
      toast((error as Error).message);
      return undefined;
    }
  }

  // ---- The first device ----

  async function showOwnCode(): Promise<void> {
    begin();
    const code = await result(createOffer(), 'Preparing code…');
    if (code)
      await showCode(
        code,
        'Step 1 of 2: on the other device tap Link device → Scan a code, and scan this.',
        button('Next: scan the reply', scanReply, 'primary'),
      );
  }

  const scanReply = (): void =>
    readCode(
      'Step 2 of 2: scan the reply code the other device is showing.',
      'Scan the reply code',
      async reply => {
        const applied = await result(
          acceptAnswer(reply).then(() => true),
          'Connecting…',
        );
        if (applied && link.status !== 'connected') {
          stopCamera();
          show('Connecting…');
        }
        return !!applied;
      },
      button('Next: scan the reply', scanReply),
    );

  // ---- The second device ----

  function scanFirstCode(): void {
    begin();
    readCode('Scan the code shown on the first device.', 'Scan the first device’s code', async offer => {
      const reply = await result(acceptOffer(offer), 'Preparing reply…');
      if (reply)
        await showCode(reply, 'Now scan this reply code with the first device (Next: scan the reply).');
      return !!reply;
    });
  }

  // ---- Both ----

  /**
   * Shows the camera, and a box for a pasted code.
   * @param use handles a code, and returns false if it was refused
   * @param again replaces the camera's picture after a refused code
   */
  function readCode(
    words: string,
    hint: string,
    use: (code: string) => Promise<boolean>,
    again?: HTMLElement,
  ): void {
    stopCamera();
    const view = scanner(
      async code => {
        // Meanwhile, the user may have started again.
        if ((await use(code)) || camera !== view) return;
        camera = null;
        view.el.replaceWith(...nodes(again));
        draw();
      },
      { hint },
    );
    camera = view;
    const box = h('textarea', {
      rows: 2,
      placeholder: 'ZARN…',
      'aria-label': 'Use pasted code',
      autocomplete: 'off',
      autocapitalize: 'none',
    });
    box.spellcheck = false;
    let busy = false;
    async function usePasted(): Promise<void> {
      // A double tap would start a second attempt, which ends the first.
      if (busy) return;
      busy = true;
      await use(box.value);
      busy = false;
    }
    show(words, view.el, box, button('Use pasted code', usePasted));
  }

  async function showCode(code: string, words: string, next?: HTMLElement): Promise<void> {
    stopCamera();
    const { signal } = attempt;
    // Without the picture, the code can still be copied.
    const html = await qrSvg(code).catch(() => '');
    if (signal.aborted || link.status === 'connected') return;
    const picture = { class: 'code-box', role: 'img', 'aria-label': 'Link code as a QR code', html };
    const copy = (): unknown => copyText(code, 'Copied', 'Select the code and copy it');
    show(
      words,
      html && h('div', { class: 'link-code' }, h('div', picture)),
      h('p', { class: 'link-text' }, code),
      h('div', { class: 'actions center' }, button('Copy code', copy), next),
    );
  }

  const stopFollowing = onChange(({ status }) => {
    const was = connected;
    connected = status === 'connected';
    if (connected || status === 'idle') stopCamera();
    if (connected && !was) toast('Devices linked');
    if (status === 'idle') {
      began = false;
      step.textContent = '';
      area.replaceChildren();
    }
    draw();
  });
  // The sheet would cover the prompter that the other device has just opened here.
  const stopWatching = onMessage(({ t }) => t === 'pr-open' && close());
  const { close } = sheet('Link another device', body, {
    dismissOnBackdrop: false,
    onClose: () => {
      attempt.abort();
      stopCamera();
      stopFollowing();
      stopWatching();
    },
  });
  draw();
}

function linkedView(): Child {
  const { peer, offset, rtt } = link;
  const clocks =
    offset === null || rtt === null
      ? 'Measuring clocks…'
      : `Clocks differ by ${(offset / 1000).toFixed(3)} s (measured to ±${Math.ceil(rtt / 2)} ms); stamps are corrected automatically.`;
  return [
    h('p', { class: 'link-state', 'data-s': 'connected' }, `Linked to ${peer?.name || 'device'}`),
    h('p', null, clocks),
    h(
      'p',
      { class: 'small muted' },
      'The open log, its sync, Roll/Cut and every note now stay identical on both devices while the link is up. Close the app on either side and the link drops; the cloud copy carries on.',
    ),
    h('div', { class: 'actions' }, button('Unlink', unlink, 'danger', { 'data-fk': 'unlink' })),
  ];
}
