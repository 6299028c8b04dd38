import { dotted } from '../../core/base/text';

/** Returns the sender in one line: "Ana Ruiz · Northlight Films". */
export const fromLine = (sender?: { name?: string; business?: string } | null): string =>
  dotted(sender?.name, sender?.business);
