/** Converts a stored amount to a number. Returns 0 if it is empty or not numeric. */
export function amountOf(value: unknown): number {
  const amount = Number(value ?? 0);
  return Number.isFinite(amount) ? amount : 0;
}
