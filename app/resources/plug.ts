import { plugRolePicker } from '../core/ui/form/role';
import { whenIdle } from '../core/ui/load';

export function plug(): void {
  plugRolePicker(() => import('./crew/role-picker'));
}

/** A reminder that can't be fetched now is shown at a later start. */
export const start = (): void =>
  whenIdle(
    () => void import('./gear/service-nudge').then(({ serviceNudge }) => serviceNudge(), console.warn),
  );
