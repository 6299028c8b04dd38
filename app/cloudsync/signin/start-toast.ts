import { toast } from '../../core/ui/messages';

/** Lets the first section render before a toast appears over it. */
const DELAY = 700;

/** Shows a toast about a sign-in that came back with this start of the app. */
export const toastAtStart = (message: string): void => void setTimeout(() => toast(message), DELAY);
