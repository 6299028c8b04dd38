import { slot } from '../core/base/slot';

/** An arriving link isn't shown while one of these returns true, for example during a walkthrough. They are polled. */
export const linkBlockers = slot<() => boolean>();
