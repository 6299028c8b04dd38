/** The app's sample data with a timecode log, for a journey's device to start with. */
import { loadSample } from '../app/backups/sample/load';
import { db, replace, setSealed } from '../app/core/store/database';
import { blank, type TimecodeLog } from '../app/core/store/model';
import { buildScript, SAMPLE_SCRIPT, textToLines } from '../app/formats/scripts/script';

function sampleLog(): TimecodeLog {
  const script = buildScript('Sample script', textToLines(SAMPLE_SCRIPT));
  const line = script.paras[4];
  const frames = 10 * 60 * 60 * 25;
  return {
    id: 'sample-log',
    title: 'Bakehouse brand film, A cam',
    rate: '25',
    mode: 'record',
    camera: 'A cam, card 1',
    sync: { frames: frames + 9000, ms: Date.now(), how: 'typed', rolling: false },
    take: 1,
    script,
    scriptAt: 1,
    notes: [
      { id: 'n1', frames: null, text: 'Slate reads 24, camera is at 25' },
      { id: 'n2', frames, text: '▶ Take 1', kind: 'roll', take: 1, dur: '6:00', rate: 'good' },
      { id: 'n3', frames: frames + 1830, text: 'Steam on the lens', para: line?.id, quote: line?.text },
      { id: 'n4', frames: frames + 4210, text: '' },
    ],
  };
}

export function sampleData(): typeof db {
  // Node has no localStorage, and a sealed store doesn't write to it.
  setSealed(true);
  replace(blank());
  loadSample();
  return { ...db, logs: [sampleLog()] };
}
