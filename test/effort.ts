/** Measures the CPU time of some work in Node, in ms. Unlike wall-clock time, it hardly grows on a busy machine. */
export async function effort(work: () => unknown): Promise<number> {
  const start = process.cpuUsage();
  await work();
  const { user, system } = process.cpuUsage(start);
  return (user + system) / 1000;
}
