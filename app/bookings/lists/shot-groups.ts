/** Groups the shot list by scene, in shooting order. */
import { groupBy } from '../../core/base/text';
import type { SceneStrip, Shot } from '../../core/store/model';

interface ShotGroup {
  /** Omitted if no shot belongs to a scene. */
  heading?: string;
  shots: readonly Shot[];
}

/** @param scenes the stripboard's scenes in shooting order */
export function groupShots(shots: readonly Shot[], scenes: Pick<SceneStrip, 'scene' | 'set'>[]): ShotGroup[] {
  const groups = groupBy(shots, ({ scene }) => scene || '');
  const unsorted = groups.get('') ?? [];
  groups.delete('');
  if (!groups.size) return shots.length ? [{ shots }] : [];
  const numbers = new Set([...scenes.map(({ scene }) => scene), ...groups.keys()]);
  const sorted = [...numbers].flatMap(scene => {
    const its = groups.get(scene);
    const set = scenes.find(strip => strip.scene === scene && strip.set)?.set;
    return its ? [{ heading: `Scene ${scene}${set ? ` · ${set}` : ''}`, shots: its }] : [];
  });
  return unsorted.length ? [...sorted, { heading: 'Unsorted', shots: unsorted }] : sorted;
}
