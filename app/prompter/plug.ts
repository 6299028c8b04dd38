/*
 * Gives the prompter slot a loader that imports the module when called.
 */
import { prompter } from '../tcnotes/slots';

export function plug(): void {
  prompter.add(10, () => import('./prompter'));
}
