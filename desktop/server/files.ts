/** Serves the built app. Nothing outside its folder is ever read. */
import { open, type FileHandle } from 'node:fs/promises';
import type { IncomingMessage, ServerResponse } from 'node:http';
import { extname, join, normalize, sep } from 'node:path';
import { pipeline } from 'node:stream/promises';
import { notFound, refuse } from './answers';

const SCRIPT = 'text/javascript; charset=utf-8';
const MIME = new Map([
  ['.html', 'text/html; charset=utf-8'],
  ['.js', SCRIPT],
  ['.mjs', SCRIPT],
  ['.css', 'text/css; charset=utf-8'],
  ['.json', 'application/json; charset=utf-8'],
  ['.webmanifest', 'application/manifest+json'],
  ['.svg', 'image/svg+xml'],
  ['.png', 'image/png'],
  ['.ico', 'image/x-icon'],
  ['.md', 'text/markdown; charset=utf-8'],
  ['.txt', 'text/plain; charset=utf-8'],
  ['.woff2', 'font/woff2'],
  ['.ics', 'text/calendar; charset=utf-8'],
]);

/** Returns the requested path without its percent-encoding, or null if it can't be a path. */
function decoded(path: string): string | null {
  try {
    const text = decodeURIComponent(path);
    return text.includes('\0') ? null : text;
  } catch {
    return null;
  }
}

async function openFile(path: string): Promise<FileHandle | null> {
  const file = await open(path).catch(() => null);
  if (!file) return null;
  // A folder can be opened too, but not read.
  if ((await file.stat()).isFile()) return file;
  await file.close();
  return null;
}

/** Answers a GET or HEAD for a file of `folder`. A path without an extension is a link into the app: it gets the page. */
export async function serveFile(
  folder: string,
  path: string,
  request: IncomingMessage,
  response: ServerResponse,
): Promise<void> {
  const name = decoded(path);
  if (name === null) return refuse(response, 400);
  const root = normalize(folder + sep);
  const wanted = normalize(join(root, name));
  if (!wanted.startsWith(root)) return refuse(response, 403);
  const target = extname(wanted) ? wanted : join(root, 'index.html');
  const file = await openFile(target);
  if (!file) return notFound(response, 'Not found');
  try {
    response.writeHead(200, {
      'Content-Type': MIME.get(extname(target).toLowerCase()) ?? 'application/octet-stream',
      'Cache-Control': 'no-cache',
      'X-Content-Type-Options': 'nosniff',
    });
    if (request.method === 'HEAD') response.end();
    else await pipeline(file.createReadStream(), response);
  } catch {
    // The answer has begun, so the browser can only be told by ending it.
    response.destroy();
  } finally {
    await file.close().catch(() => {});
  }
}
