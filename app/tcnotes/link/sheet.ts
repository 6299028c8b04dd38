/** The sheet that links another device: each of the two shows a code, which the other one scans. */
import { h, nodes, type Child } from '../../core/base/element';
import { button } from '../../core/ui/components';
import { toast } from '../../core/ui/messages';
import { updateChildren, redrawKeeping } from '../../core/ui/redraw';
import { sheet } from '../../core/ui/sheet';
import '../../qr/link-panel.css';
import { linkCodeArea, type LinkCodeArea } from './code-area';
import { acceptAnswer, acceptOffer, createOffer, link, onChange, onMessage, unlink } from './connection';
import './sheet.css';

export function openLink(): void {
  /** Whether this sheet started the attempt. One from an earlier sheet can't be finished, because its code is gone. */
  let began = false;
  let connected = link.status === 'connected';
  /** Aborted when the user starts again or closes the sheet. */
  let attempt = new AbortController();

  const codes = linkCodeArea(draw, () => attempt.signal);
  const { step, stopCamera } = codes;
  const body = h('div', { class: 'stack' });

  function draw(): void {
    const content =
      link.status === 'connected'
        ? linkedView()
        : startView(codes, began, [
            button('Show a code', showOwnCode, began ? '' : 'primary'),
            button('Scan a code', scanFirstCode),
          ]);
    redrawKeeping(body, () => updateChildren(body, nodes(content)));
    // The pressed button may be gone. Without a focus, the sheet would miss the next key.
    if (document.activeElement === document.body) body.closest<HTMLElement>('.sheet')?.focus();
  }

  function begin(): void {
    // The code of an unfinished attempt is gone, so nobody can answer it.
    if (link.status !== 'idle') unlink();
    attempt.abort();
    attempt = new AbortController();
    began = true;
    stopCamera();
    codes.show('');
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
      await codes.showCode(
        code,
        'Step 1 of 2: on the other device tap Link device → Scan a code, and scan this.',
        button('Next: scan the reply', scanReply, 'primary'),
      );
  }

  const scanReply = (): void =>
    codes.readCode({
      words: 'Step 2 of 2: scan the reply code the other device is showing.',
      hint: 'Scan the reply code',
      async onCode(reply) {
        const applied = await result(
          acceptAnswer(reply).then(() => true),
          'Connecting…',
        );
        if (applied && link.status !== 'connected') {
          stopCamera();
          codes.show('Connecting…');
        }
        return !!applied;
      },
      afterRefusal: button('Next: scan the reply', scanReply),
    });

  // ---- The second device ----

  function scanFirstCode(): void {
    begin();
    codes.readCode({
      words: 'Scan the code shown on the first device.',
      hint: 'Scan the first device’s code',
      async onCode(offer) {
        const reply = await result(acceptOffer(offer), 'Preparing reply…');
        if (reply)
          await codes.showCode(
            reply,
            'Now scan this reply code with the first device (Next: scan the reply).',
          );
        return !!reply;
      },
    });
  }

  const stopFollowing = onChange(({ status }) => {
    const was = connected;
    connected = status === 'connected';
    if (connected || status === 'idle') stopCamera();
    if (connected && !was) toast('Devices linked');
    if (status === 'idle') {
      began = false;
      codes.clear();
    }
    draw();
  });
  // The sheet would cover the prompter that the other device has just opened here.
  const stopWatching = onMessage(({ t }) => t === 'pr-open' && close());
  const { close } = sheet('Link another device', body, {
    dismissOnBackdrop: false,
    // Closing loses nothing: a pasted code was used at once, or can be pasted again.
    asksIfTyped: false,
    onClose: () => {
      attempt.abort();
      stopCamera();
      stopFollowing();
      stopWatching();
    },
  });
  draw();
}

/**
 * Shows how far this device is with linking.
 * @param began whether the open sheet started the attempt that is under way
 * @param startButtons start an attempt
 */
function startView(
  { step, area, isCameraOn }: LinkCodeArea,
  began: boolean,
  startButtons: HTMLElement[],
): Child {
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
    (!waiting || !began) && h('div', { class: 'actions center' }, startButtons),
    began &&
      status === 'offering' &&
      !isCameraOn() &&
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
