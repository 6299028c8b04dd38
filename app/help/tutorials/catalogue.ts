/** Every tutorial, in the order of the list. */
import { setupSteps } from '../setup/steps';
import type { Tutorial, TutorialKey } from './tutorial';

export const TUTORIALS = {
  setup: { name: 'Set up Zarn', hidden: true, dynamic: setupSteps },
} as Record<TutorialKey, Tutorial>;
