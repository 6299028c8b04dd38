/** The two sample people that show what the Crew page does. */
import { addExample, byId } from '../../core/store/database';
import { remove } from '../../core/store/delete';
import type { CrewPerson } from '../../core/store/model';
import { ask } from '../../core/ui/messages';

const NOTES =
  'Added by the set-up walkthrough to show how the Crew page works. Remove when you like: ✎ then Delete.';

const SAMPLES: readonly (CrewPerson & { name: string })[] = [
  {
    id: 'sample-talent',
    name: 'Sample talent',
    role: 'Talent',
    phone: '+1 555 0101',
    email: 'talent@example.com',
    rate: 300,
    rateUnit: 'day',
    notes: NOTES,
    sample: true,
  },
  {
    id: 'sample-crew',
    name: 'Sample crew member',
    role: 'Camera Operator',
    phone: '+1 555 0102',
    email: 'crew@example.com',
    rate: 450,
    rateUnit: 'day',
    notes: NOTES,
    sample: true,
  },
];

const present = (): CrewPerson[] => SAMPLES.flatMap(({ id }) => byId('crew', id) ?? []);

export const samplesPresent = (): boolean => present().length > 0;

export function addSamples(): void {
  for (const sample of SAMPLES) addExample('crew', sample);
}

/**
 * Removes the sample people. One that was renamed may have become a real person, so this asks first.
 * @returns whether anyone was removed
 */
export async function removeSamples(): Promise<boolean> {
  let removed = false;
  for (const { id, name } of SAMPLES) {
    const stored = byId('crew', id);
    if (!stored) continue;
    const renamed = stored.name !== name && stored.name;
    if (renamed && !(await ask(`Remove ${renamed} too? This was the “${name}” until you changed the name.`)))
      continue;
    remove('crew', id);
    removed = true;
  }
  return removed;
}
