/** Opens the camera or microphone for only as long as the view that uses it is open and the app is unlocked. */
import { covered, locking } from './cover';

/** Returns the constraints for the rear camera. */
export const rearCamera = (size: MediaTrackConstraints = {}): MediaStreamConstraints => ({
  video: { facingMode: 'environment', ...size },
  audio: false,
});

/**
 * Opens the camera or microphone, and stops it when `signal` aborts or the app locks. After a lock, the tracks fire
 * `ended`, as when the device is unplugged. If permission is granted only after either, the stream is stopped and this
 * rejects.
 */
export async function openMedia(wanted: MediaStreamConstraints, signal: AbortSignal): Promise<MediaStream> {
  // `mediaDevices` is undefined on plain http.
  if (!navigator.mediaDevices) throw new Error('this browser does not offer it here');
  let locked = covered();
  const stopWatching = locking.on(() => (locked = true));
  const stream = await navigator.mediaDevices.getUserMedia(wanted).finally(stopWatching);
  const release = (): void => {
    for (const track of stream.getTracks()) track.stop();
  };
  signal.addEventListener('abort', release);
  if (signal.aborted || locked) release();
  signal.throwIfAborted();
  if (locked) throw new Error('Zarn was locked');
  const forget = locking.on(() => {
    release();
    // Browsers fire `ended` only for tracks that the page didn't stop itself.
    for (const track of stream.getTracks()) track.dispatchEvent(new Event('ended'));
  });
  signal.addEventListener('abort', forget);
  return stream;
}
