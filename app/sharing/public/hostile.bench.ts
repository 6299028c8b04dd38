/** The most expensive links that we can craft must be rendered or rejected within a second. */
import { test } from 'vitest';
import { report } from '../../../test/bench';
import { pack } from '../../formats/packed-link';
import { SENT_CREW, SENT_GEAR } from '../documents/fixtures/sent';
import { readShared } from '../documents/read';
import './crew-page.css';
import { crewPaper } from './crew-paper';
import { listView } from './list-view';
import './shared-page.css';

/**
 * Every slot refers to the same value, so even a huge list is quick to set up.
 */
const many = (length: number, value: unknown): unknown[] => Array<unknown>(length).fill(value);
/**
 * Seven days of 400 strips each make 2,800 strips.
 */
const strips = (strip: unknown): unknown[] => many(7, { items: many(400, strip) });

/**
 * Functions delay the building of each document until its own test runs; otherwise loading the
 * file would create all of them at once, the 200 MB string included.
 */
const LINKS: Record<string, () => object> = {
  'a 200 MB bomb': () => ({ kind: 'contact', name: ' '.repeat(2e8) }),
  'a million empty strips': () => ({ ...SENT_CREW, scenes: [{ items: many(990_000, {}) }] }),
  'a 3 MB name': () => ({ ...SENT_CREW, title: `a${' \t'.repeat(990_000)}b` }),
  'every list of a shoot full': () => ({
    ...SENT_CREW,
    scenes: strips({
      ...SENT_CREW.scenes[0]?.items[0],
      cast: Array.from({ length: 100 }, (_, i) => `N${i}`),
    }),
    schedule: many(400, SENT_CREW.schedule[0]),
    crew: many(400, SENT_CREW.crew[0]),
    shots: many(2000, SENT_CREW.shots[0]),
    kit: many(2000, SENT_CREW.kit[0]),
  }),
  '2,000 full items': () => ({ ...SENT_GEAR, items: many(2000, SENT_GEAR.items[0]) }),
};

test.each(Object.entries(LINKS))(
  '%s',
  async (name, make) => {
    // Packing stays outside the timed part, which covers only reading, rendering and layout.
    const link = await pack(make());
    location.hash = '0.e30'; // "Add to my Zarn" needs a link in the address
    const times: number[] = [];
    for (let round = 0; round < 3; round++) {
      document.body.replaceChildren();
      const start = performance.now();
      // A rejected link is a valid outcome: nothing is rendered, and the time taken to reject it
      // is what counts.
      const doc = await readShared(link).catch(() => undefined);
      if (doc?.kind === 'crew') document.body.append(crewPaper(doc));
      if (doc?.kind === 'gear') document.body.append(listView(doc).paper);
      // Asking for a box forces the layout to happen now, before the clock is read.
      document.body.getBoundingClientRect();
      times.push(performance.now() - start);
    }
    // The fastest of three rounds leaves out chance delays. Milliseconds become seconds: 640 gives
    // 0.64 against the limit of 1.
    report(`Opening a link with ${name}, against one second`, Math.min(...times) / 1000, 1);
  },
  120_000,
);
