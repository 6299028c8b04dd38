/** The sheet that asks how long a break will be. */
import { h } from '../../core/base/element';
import type { Booking } from '../../core/store/model';
import { button } from '../../core/ui/components';
import { announce } from '../../core/ui/messages';
import { haptic } from '../../core/ui/prefs';
import { sheet } from '../../core/ui/sheet';
import { startBreak } from '../hours/clocking';
import { BREAK_CHOICES, MINUTE } from '../hours/shifts';
import { normaliseTaps } from '../../core/ui/tap-guard';
import { noticesOn, permission, requestPermission } from './notify';

const WILL_TELL = '🔔 You’ll get a notification when the break is up.';

function notifyLine(): HTMLElement | null {
  const line = (words: string): HTMLElement => h('p', { class: 'muted small' }, words);
  const answer = permission();
  if (answer === 'unsupported') return null;
  if (answer === 'denied') return line('🔕 Notifications are blocked for this site in the browser settings.');
  if (noticesOn()) return line(WILL_TELL);
  const ask = async (): Promise<void> => {
    const allowed = (await requestPermission()) === 'granted';
    const result = line(allowed ? WILL_TELL : '🔕 Notifications not allowed.');
    const hadFocus = document.activeElement === question;
    question.replaceWith(result);
    if (!hadFocus) return;
    result.tabIndex = -1;
    result.focus();
  };
  const question = button('🔔 Notify me when the break is up', ask, 'ghost');
  return question;
}

/**
 * @param allowance minutes approved for today
 * @param taken today's breaks so far, in milliseconds
 */
export function chooseBreak({ id, breakNote }: Booking, allowance: number, taken: number): void {
  const left = Math.max(0, Math.round(allowance - taken / MINUTE));
  const note = breakNote ? ` · ${breakNote}` : '';
  const take = (minutes: number, label: string): void => {
    close();
    if (!startBreak(minutes, id)) return;
    haptic(20);
    announce(`Break started, ${label}`);
  };
  const choices = h(
    'div',
    { class: 'break-choices' },
    BREAK_CHOICES.map(([minutes, label]) => {
      const within = minutes <= left;
      const words = within ? 'within approved' : `${minutes - left} min over`;
      return button(
        [h('b', null, label), h('small', null, words)],
        () => take(minutes, label),
        within ? 'primary' : '',
      );
    }),
  );
  // A double tap must not fall through to the Stop work button, which may lie below the sheet.
  normaliseTaps(choices);
  const { close } = sheet('Take a break', [
    h(
      'p',
      null,
      `${left} min of today’s approved ${allowance} min left${note}. The clock pauses until you tap Back to work.`,
    ),
    notifyLine(),
    choices,
  ]);
}
