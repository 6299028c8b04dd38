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
  let tracks: MediaStreamTrack[] = [];
  const stopFollowing = locking.on(() => {
    locked = true;
    for (const track of tracks) {
      track.stop();
      // Browsers fire `ended` only for tracks that the page didn't stop itself.
      track.dispatchEvent(new Event('ended'));
    }
  });
  const release = (): void => {
    stopFollowing();
    for (const track of tracks) track.stop();
  };
  signal.addEventListener('abort', release);
  const stream = await navigator.mediaDevices.getUserMedia(wanted);
  tracks = stream.getTracks();
  if (signal.aborted || locked) release();
  signal.throwIfAborted();
  if (locked) throw new Error('Zarn was locked');
  return stream;
}
