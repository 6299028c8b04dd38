/** Receives what other apps share with the installed app. The app picks the files up at its next start. */
import { NAME_HEADER, SHARE_CACHE, SHARED_FILE } from '../../core/share-cache';
import { address } from './scope';

const MOST_FILES = 10;

export async function receiveShare(request: Request): Promise<Response> {
  try {
    await keep(sharedFiles(await request.formData()));
  } catch {
    // Unreadable data or a full storage: the app opens all the same.
  }
  return Response.redirect(address('index.html?share=1'), 303);
}

function sharedFiles(form: FormData): File[] {
  const files = form.getAll('file').filter(value => value instanceof File);
  if (files.length) return files.slice(0, MOST_FILES);
  const text = ['title', 'text', 'url']
    .flatMap(field => form.getAll(field))
    .filter(value => typeof value === 'string' && value.trim())
    .join('\n');
  return text ? [new File([text], 'Shared text.txt', { type: 'text/plain' })] : [];
}

async function keep(files: File[]): Promise<void> {
  if (!files.length) return;
  const cache = await caches.open(SHARE_CACHE);
  // An earlier share that was never picked up.
  for (const key of await cache.keys()) await cache.delete(key);
  for (const [place, file] of files.entries())
    await cache.put(
      address(place ? `${SHARED_FILE}-${place}` : SHARED_FILE),
      new Response(file, {
        headers: {
          [NAME_HEADER]: encodeURIComponent(file.name || 'shared'),
          'Content-Type': file.type || 'application/octet-stream',
        },
      }),
    );
}
