/**
 * Packs and unpacks raw deflate (RFC 1951). Unpacking has a limit that counts while the bytes arrive: a few kilobytes
 * from outside can expand to gigabytes.
 */
interface Inflated {
  /** The unpacked data. Absent if it exceeded the limit. */
  bytes?: Uint8Array<ArrayBuffer>;
  /** The number of bytes unpacked before the end or the limit was reached. */
  size: number;
}

/**
 * How much packed data is given to the stream at a time. Browsers unpack a whole piece before anyone can stop
 * them, and deflate expands up to 1,032 times, so this bounds what can be held beyond the limit (about 8 MB).
 */
const PIECE = 8192;

/** Whether this browser's `DecompressionStream` supports raw deflate. */
export function canInflate(): boolean {
  try {
    return Boolean(new DecompressionStream('deflate-raw'));
  } catch {
    return false; // older browsers lack the stream, or know only its other formats
  }
}

/** Rejects if this browser can't compress. */
export async function deflate(bytes: Uint8Array<ArrayBuffer>): Promise<Uint8Array> {
  const stream = new Blob([bytes]).stream().pipeThrough(new CompressionStream('deflate-raw'));
  return new Uint8Array(await new Response(stream).arrayBuffer());
}

/** Damaged data, data cut short and bytes after its end fail with the platform's own error. */
export async function inflate(packed: Uint8Array, limit = Infinity): Promise<Inflated> {
  const reader = inPieces(packed).pipeThrough(new DecompressionStream('deflate-raw')).getReader();
  const chunks: Uint8Array[] = [];
  let size = 0;
  for (;;) {
    const { done, value } = await reader.read();
    if (done) break;
    size += value.length;
    if (size > limit) {
      // The result is already known, so a failure to cancel doesn't matter.
      reader.cancel().catch(() => {});
      return { size };
    }
    chunks.push(value);
  }
  const bytes = new Uint8Array(size);
  let at = 0;
  for (const chunk of chunks) {
    bytes.set(chunk, at);
    at += chunk.length;
  }
  return { bytes, size };
}

/** Returns a stream that supplies the next piece only after the previous one was consumed. */
function inPieces(data: Uint8Array): ReadableStream<Uint8Array<ArrayBuffer>> {
  let at = 0;
  return new ReadableStream(
    {
      pull(controller) {
        if (at < data.length) controller.enqueue(data.slice(at, (at += PIECE)));
        else controller.close();
      },
    },
    { highWaterMark: 0 },
  );
}
