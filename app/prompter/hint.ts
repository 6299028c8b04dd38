/** One sentence in the middle of the prompter, which fades after a moment. */
import { h } from '../core/base/element';
import './hint.css';

export interface HintBox {
  el: HTMLElement;
  tell(sentence: string): void;
}

const SHOWN_MS = 2600;

export function hintBox(): HintBox {
  const el = h('p', { class: 'pr-hint', role: 'status' });
  let timer = 0;
  return {
    el,
    tell(sentence) {
      el.textContent = sentence;
      el.classList.add('shown');
      clearTimeout(timer);
      timer = window.setTimeout(() => el.classList.remove('shown'), SHOWN_MS);
    },
  };
}
