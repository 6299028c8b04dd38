/**
 * Far more than any of our files needs. Functions that walk a value recursively would overflow the stack at some
 * thousands.
 */
const DEEPEST = 200;

/**
 * Parses JSON that comes from a file, a link, another device or a storage. Throws if it is damaged or nested too deeply.
 */
export function parseUntrusted(json: string): unknown {
  const value: unknown = JSON.parse(json);
  if (isDeeper(value, DEEPEST)) throw new SyntaxError('Nested too deeply');
  return value;
}

function isDeeper(value: unknown, levels: number): boolean {
  if (typeof value !== 'object' || value === null) return false;
  if (levels === 0) return true;
  // A large database passes through here whenever another window saves, and `Object.values` takes longer.
  for (const key in value) if (isDeeper(value[key as keyof typeof value], levels - 1)) return true;
  return false;
}
