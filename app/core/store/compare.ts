/** Compares stored values by content. */

const isPlain = (value: unknown): value is Record<string, unknown> =>
  typeof value === 'object' && value !== null;

/** Deep equality that ignores key order. An undefined value counts as a missing key, as it does in JSON. */
export function same(a: unknown, b: unknown): boolean {
  if (a === b) return true;
  if (!isPlain(a) || !isPlain(b)) return Number.isNaN(a) && Number.isNaN(b);
  if (Array.isArray(a) || Array.isArray(b)) {
    if (!Array.isArray(a) || !Array.isArray(b) || a.length !== b.length) return false;
    for (let at = 0; at < a.length; at++) if (!same(a[at], b[at])) return false;
    return true;
  }
  let left = 0;
  for (const key in a) {
    if (a[key] === undefined) continue;
    left++;
    if (!Object.hasOwn(b, key) || !same(a[key], b[key])) return false;
  }
  for (const key in b) if (b[key] !== undefined) left--;
  return left === 0;
}

/** Returns JSON with sorted keys. Merges compare it to break ties the same way on every device. */
export function canon(value: unknown): string {
  if (Array.isArray(value)) return `[${value.map(entry => canon(entry ?? null)).join(',')}]`;
  if (!isPlain(value)) return JSON.stringify(value) ?? 'null';
  const parts = Object.keys(value)
    .filter(key => value[key] !== undefined)
    .sort()
    .map(key => `${JSON.stringify(key)}:${canon(value[key])}`);
  return `{${parts.join(',')}}`;
}
