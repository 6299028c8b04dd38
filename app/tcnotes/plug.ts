import { checklistArrows } from '../bookings/slots';
import '../core/ui/hooks';

export function plug(): void {
  checklistArrows.add(30, { action: 'tcnotes', open: () => void window.huvoGo?.('tcnotes') });
}
