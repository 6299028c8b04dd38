/** Helpers shared by the cards of the "Calendar & email" panel. */
import { isAbortError, messageOf } from '../../cloudsync/adapter';
import { h, type Child } from '../../core/base/element';
import { emit } from '../../core/store/database';
import { toast } from '../../core/ui/messages';

export const card = (title: string, ...body: Child[]): HTMLElement =>
  h('section', { class: 'calendars-card stack' }, h('h3', null, title), body);

/**
 * Runs a button's action, toasts its failure and re-renders. The action starts synchronously, so that a sign-in window
 * still counts as opened by the tap.
 * @param explain turns the failure's message into the toast
 */
export async function runOrToast(
  action: () => unknown,
  explain = (message: string) => message,
): Promise<void> {
  try {
    await action();
  } catch (error) {
    if (!isAbortError(error)) toast(explain(messageOf(error)));
  }
  // Settings may have replaced the panel that was tapped, so every open panel is notified.
  emit('status');
}
