import { plugSending } from './send/plug-sending';

export function plug(): void {
  plugSending();
}
