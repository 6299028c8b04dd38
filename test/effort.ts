/**
 * The processor's time that some work in Node takes, in milliseconds. A busy machine makes the clock on the wall run on,
 * and this one hardly: it tells work that grows out of hand from work that had to wait.
 */
export async function effort(work: () => unknown): Promise<number> {
  const start = process.cpuUsage();
  await work();
  const { user, system } = process.cpuUsage(start);
  return (user + system) / 1000;
}
