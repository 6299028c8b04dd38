/** The seconds that are counted down on the stage before it runs. */
import { h } from '../../core/base/element';

export interface Countdown {
  el: HTMLElement;
  running(): boolean;
  /** Starts again if one is running. With 0 seconds, `then` is called at once. */
  start(seconds: number, then: () => void): void;
  stop(): void;
}

/** @param onChange called when a countdown starts or ends */
export function countdown(onChange: () => void): Countdown {
  const el = h('div', { class: 'pr-count', 'aria-hidden': true, hidden: true });
  let timer = 0;

  function stop(): void {
    if (!timer) return;
    clearInterval(timer);
    timer = 0;
    el.hidden = true;
    onChange();
  }

  return {
    el,
    running: () => timer > 0,
    stop,
    start(seconds, then) {
      if (!seconds) return then();
      clearInterval(timer);
      let left = seconds;
      el.textContent = String(left);
      el.hidden = false;
      timer = window.setInterval(() => {
        left--;
        el.textContent = String(left);
        if (left > 0) return;
        stop();
        then();
      }, 1000);
      onChange();
    },
  };
}
