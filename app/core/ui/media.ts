/** The camera and the microphone, lent to what is open on the page and to nothing longer. */

/** The camera that faces away from the person. */
export const rearCamera = (size: MediaTrackConstraints = {}): MediaStreamConstraints => ({
  video: { facingMode: 'environment', ...size },
  audio: false,
});

/**
 * Asks for the camera or the microphone. Both are off again as soon as `signal` aborts. Where the person answers only
 * after that, nothing is opened and this fails: whoever left has no use for the failure.
 */
export async function openMedia(wanted: MediaStreamConstraints, signal: AbortSignal): Promise<MediaStream> {
  // Browsers hide it from pages that came over an open line.
  if (!navigator.mediaDevices) throw new Error('this browser does not offer it here');
  const stream = await navigator.mediaDevices.getUserMedia(wanted);
  const release = (): void => {
    for (const track of stream.getTracks()) track.stop();
  };
  signal.addEventListener('abort', release);
  if (signal.aborted) release();
  signal.throwIfAborted();
  return stream;
}
