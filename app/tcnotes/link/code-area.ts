/** The part of the link sheet in which a device shows its code, or reads the other device's. */
import { h, nodes, type Child } from '../../core/base/element';
import { button } from '../../core/ui/components';
import { copyText } from '../../core/ui/copy-text';
import { scanner, type Scanner } from '../../qr/scanner';
import { qrSvg } from '../../qr/svg';
import { link } from './connection';

interface CodeReader {
  /** What the user has to do. */
  words: string;
  /** Shown under the camera's picture. */
  hint: string;
  /** Handles a code, and returns false if it was refused. */
  onCode: (code: string) => Promise<boolean>;
  /** The button that takes the place of the camera's picture after a refused code. */
  afterRefusal?: HTMLElement;
}

export interface LinkCodeArea {
  /** The line that says what to do next. */
  step: HTMLElement;
  area: HTMLElement;
  show(words: string, ...content: Child[]): void;
  /** Shows a code as a picture and as text. `next` is the button for the next step. */
  showCode(code: string, words: string, next?: HTMLElement): Promise<void>;
  /** Shows the camera, and a box for a pasted code. */
  readCode(reader: CodeReader): void;
  isCameraOn(): boolean;
  stopCamera(): void;
  clear(): void;
}

/**
 * @param onChange called when the area shows something else
 * @param attempt returns the signal that aborts when the current attempt to link ends
 */
export function linkCodeArea(onChange: () => void, attempt: () => AbortSignal): LinkCodeArea {
  let camera: Scanner | null = null;
  const step = h('p', { class: 'link-state', role: 'status' });
  const area = h('div', { class: 'stack link-area' });

  function show(words: string, ...content: Child[]): void {
    step.textContent = words;
    area.replaceChildren(...nodes(content));
    onChange();
  }

  function stopCamera(): void {
    camera?.stop();
    camera = null;
  }

  return {
    step,
    area,
    show,
    isCameraOn: () => !!camera,
    stopCamera,
    clear() {
      step.textContent = '';
      area.replaceChildren();
    },
    async showCode(code, words, next) {
      stopCamera();
      const signal = attempt();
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
    },
    readCode({ words, hint, onCode, afterRefusal }) {
      stopCamera();
      const view = scanner(
        async code => {
          // Meanwhile, the user may have started again.
          if ((await onCode(code)) || camera !== view) return;
          camera = null;
          view.el.replaceWith(...nodes(afterRefusal));
          onChange();
        },
        { hint },
      );
      camera = view;
      show(words, view.el, ...pasteBox(onCode));
    },
  };
}

function pasteBox(onCode: CodeReader['onCode']): HTMLElement[] {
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
    await onCode(box.value);
    busy = false;
  }
  return [box, button('Use pasted code', usePasted)];
}
