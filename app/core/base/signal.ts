/** An event without a payload. */
interface Signal {
  /** Adds a listener, and returns a function that removes it. */
  on: (listener: () => void) => () => void;
  emit: () => void;
  /** Resolves as soon as the condition holds. It is checked now, and again after each emit. */
  until: (condition: () => boolean) => Promise<void>;
}

export function signal(): Signal {
  // EventTarget reports a listener that throws and still calls the others.
  const target = new EventTarget();
  return {
    on(listener) {
      const call = (): void => listener();
      target.addEventListener('signal', call);
      return () => target.removeEventListener('signal', call);
    },
    emit: () => void target.dispatchEvent(new Event('signal')),
    async until(condition) {
      while (!condition())
        await new Promise(resolve => target.addEventListener('signal', resolve, { once: true }));
    },
  };
}
