import { runTour } from '../tour/run';
import { setupSteps } from './steps';

/**
 * Opens the set-up walkthrough, unless another walkthrough is running.
 * @param from the index of the first card
 * @returns the function that ends it
 */
export const openSetup = (from = 0): (() => void) | undefined =>
  runTour(setupSteps(), { remember: true, from });
