/** The last errors since start, for a problem report. In memory only, and never sent anywhere by itself. */
import '../core/ui/hooks';

const KEPT = 5;
const LENGTH = 200;

function add(ring: string[], text: string): void {
  const line = text.replace(/\s+/g, ' ').trim().slice(0, LENGTH);
  if (!line || line === ring.at(-1)) return;
  ring.push(line);
  if (ring.length > KEPT) ring.shift();
}

const rejection = (reason: unknown): string => {
  const { message, name } = (reason ?? {}) as { message?: unknown; name?: unknown };
  if (message) return `${String(name ?? 'Error')}: ${String(message)}`;
  return `Unhandled: ${String(reason)}`;
};

export function watchErrors(): void {
  const ring = (window.__zarnErrors ??= []);
  addEventListener('error', ({ message, filename, lineno }) => {
    if (!message) return;
    const file = filename ? ` (${filename.split('?')[0]?.split('/').pop()}:${lineno || 0})` : '';
    add(ring, message + file);
  });
  addEventListener('unhandledrejection', ({ reason }) => {
    try {
      add(ring, rejection(reason));
    } catch {
      // Ignore a rejection reason that can't be converted to a string.
    }
  });
}
