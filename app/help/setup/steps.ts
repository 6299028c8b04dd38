/** The cards of the set-up walkthrough. */
import type { TourStep } from '../tour/step';

export const setupSteps = (): TourStep[] => [
  { title: 'Welcome to Zarn', text: 'Your whole production in one deck.' },
];
