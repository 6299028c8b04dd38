/** Opens the camera or microphone for only as long as the view that uses it is open. */

/** Returns the constraints for the rear camera. */
export const rearCamera = (size: MediaTrackConstraints = {}): MediaStreamConstraints => ({
  video: { facingMode: 'environment', ...size },
  audio: false,
});

/**
 * Opens the camera or microphone, and stops it when `signal` aborts. If permission is granted only after the abort,
 * the stream is stopped and this rejects.
 */
export async function openMedia(wanted: MediaStreamConstraints, signal: AbortSignal): Promise<MediaStream> {
  // `mediaDevices` is undefined on plain http.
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
