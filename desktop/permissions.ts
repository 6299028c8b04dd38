import type { Addresses } from './addresses';
import type { ElectronParts } from './runtime';

/** Grants camera, microphone, location and the like to the app's own pages, and to no other. */
export function setPermissions({ session }: Pick<ElectronParts, 'session'>, { isOurs }: Addresses): void {
  session.defaultSession.setPermissionRequestHandler((_page, _permission, answer, { requestingUrl }) =>
    answer(isOurs(requestingUrl)),
  );
  session.defaultSession.setPermissionCheckHandler(
    (_page, _permission, origin, { requestingUrl }) => isOurs(origin) || isOurs(requestingUrl),
  );
}
