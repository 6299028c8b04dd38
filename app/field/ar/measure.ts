/** Measures distances on real surfaces in a WebXR session. */
import { h } from '../../core/base/element';
import { toast } from '../../core/ui/messages';
import { haptic } from '../../core/ui/prefs';
import type { LengthUnits } from '../range';
import { arReadout, withPoint, type Point } from './lengths';
import { arOverlay } from './overlay';
import { arPainter, type Colour } from './painter';

const AMBER: Colour = [1, 0.72, 0.2, 1];
const WHITE: Colour = [1, 1, 1, 1];

/** The vertices of the reticle, a ring 12 cm wide that is drawn on the surface under the crosshair. */
const RING = Array.from({ length: 48 }, (_, at) => {
  const angle = (at / 48) * 2 * Math.PI;
  return [0.06 * Math.cos(angle), 0, 0.06 * Math.sin(angle)];
}).flat();

export async function arSupported(): Promise<boolean> {
  try {
    return (await navigator.xr?.isSessionSupported('immersive-ar')) ?? false;
  } catch {
    return false; // A permissions policy can block WebXR. Treat that as unsupported.
  }
}

/** Starts the AR session. Resolves once it runs or the user has cancelled. On failure it cleans up and rejects. */
export async function startAR(units: LengthUnits, signal: AbortSignal): Promise<void> {
  const gl = h('canvas').getContext('webgl', { xrCompatible: true, alpha: true, antialias: true });
  if (!gl || !navigator.xr) throw new Error('WebGL unavailable');

  let points: Point[] = [];
  let hit: XRPose | null = null;
  let session: XRSession | undefined;
  const over = arOverlay({
    set() {
      if (!hit) return toast('No surface under the reticle yet', over.el);
      points = withPoint(points, hit.transform.position);
      haptic(12);
    },
    reset: () => (points = []),
    done: close,
  });
  function close(): void {
    over.remove();
    // `end` rejects only if the session has already ended.
    session?.end().catch(() => {});
  }
  signal.addEventListener('abort', close);

  try {
    session = await navigator.xr.requestSession('immersive-ar', {
      requiredFeatures: ['hit-test', 'local'],
      optionalFeatures: ['dom-overlay'],
      domOverlay: { root: over.el },
    });
    session.addEventListener('end', over.remove);
    // The user may have closed the overlay while the permission prompt was open.
    if (!over.el.isConnected) return close();
    over.el.classList.add('open');

    await gl.makeXRCompatible();
    const layer = new XRWebGLLayer(session, gl);
    await session.updateRenderState({ baseLayer: layer });
    const local = await session.requestReferenceSpace('local');
    const ahead = await session.requestHitTestSource?.({
      space: await session.requestReferenceSpace('viewer'),
    });
    if (!ahead) throw new Error('This phone finds no surfaces');
    const paint = arPainter(gl);

    const onFrame = (_: number, frame: XRFrame): void => {
      frame.session.requestAnimationFrame(onFrame);
      const viewer = frame.getViewerPose(local);
      if (!viewer) return;
      hit = frame.getHitTestResults(ahead)[0]?.getPose(local) ?? null;
      const under = hit?.transform.position ?? null;
      over.show(...arReadout(points, under, viewer.transform.position, units));

      const places = points.flatMap(({ x, y, z }) => [x, y, z]);
      paint.clear(layer);
      for (const view of viewer.views) {
        paint.look(view, layer);
        if (hit) paint.draw('ring', RING, AMBER, hit.transform.matrix);
        paint.draw('points', places, WHITE);
        if (points.length === 2) paint.draw('line', places, WHITE);
        else if (points.length === 1 && under)
          paint.draw('line', [...places, under.x, under.y, under.z], AMBER);
      }
    };
    session.requestAnimationFrame(onFrame);
  } catch (failure) {
    const closed = !over.el.isConnected;
    close();
    if (!closed) throw failure;
  }
}
