/**
 * Answers navigations and requests for the build's own files. All other requests go to the network: the user's WebDAV
 * server can be at the app's origin, and sync must never read an old copy.
 */
import { fetchBuildFile, buildFileAt, keep, storedCopy, type BuildFile } from './offline-copy';
import { address, scope, type RequestEvent } from './scope';

/** The pages that came from the server because this build lacks them. They belong to a newer build. */
const passed = new Set<string>();

/** Returns null for a request that the worker leaves to the browser. */
export function respondToRequest(event: RequestEvent): Promise<Response> | null {
  const { request, clientId } = event;
  const file = buildFileAt(new URL(request.url));
  if (request.mode === 'navigate') return respondWithPage(event, file);
  if (!file) return null;
  return passed.has(clientId)
    ? fetch(request).catch(async () => (await storedCopy(file)) ?? Response.error())
    : respondWithFile(event, file);
}

async function respondWithFile(event: RequestEvent, file: BuildFile): Promise<Response> {
  const own = await storedCopy(file);
  if (own) return own;
  // Never pass on a file that fails its check: the page would run a mixture of two builds.
  const response = await fetchBuildFile(file);
  // If there is no room for the file, the page still gets it.
  event.waitUntil(keep(file, response.clone()).catch(() => {}));
  return response;
}

async function respondWithPage(event: RequestEvent, file?: BuildFile): Promise<Response> {
  const own = file && (await respondWithFile(event, file).catch(() => undefined));
  if (own) return own;
  const answer = await fetch(event.request).catch(() => undefined);
  if (answer?.ok) {
    passed.add(event.resultingClientId);
    event.waitUntil(scope.registration.update().catch(() => {}));
    return answer;
  }
  if (answer?.type === 'opaqueredirect') return answer;
  // In another folder, the app's page would look for its files in the wrong place.
  if (address('./') !== new URL('./', event.request.url).href) return Response.redirect(address('./'));
  const app = buildFileAt(new URL(address('index.html')));
  return (app && (await storedCopy(app))) ?? answer ?? Response.error();
}
