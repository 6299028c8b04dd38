import { expect, test } from 'vitest';
import { pauser } from './turns';

test('long work yields to other tasks, and stops when it is abandoned', async () => {
  let turns = 0;
  const others = setInterval(() => turns++);
  const pause = pauser(() => turns === 5);
  const work = async () => {
    for (;;) await pause();
  };
  await expect(work()).rejects.toMatchObject({ code: 'abandoned', message: 'The reading was stopped.' });
  clearInterval(others);
  expect(turns).toBe(5);
});
