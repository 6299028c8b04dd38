/**
 * Runs the text recognition engine, tesseract.js, in a worker of its own. Everything it needs is served with the app.
 *
 * @stored-on-first-use text-recognition
 */
import type { Worker } from 'tesseract.js';

const FOLDER = `${import.meta.env.BASE_URL}text-recognition`;
const MODEL = `${FOLDER}/eng.traineddata`;

export interface TextReading {
  text: string;
  /** From 0 to 100. */
  confidence: number;
}

export interface TextReader {
  /** Reads a picture of one line of timecode. */
  read: (picture: HTMLCanvasElement) => Promise<TextReading>;
  stop: () => void;
}

/** Starts a reader. The first start on a device downloads about 9 MB. Rejects if something could not be fetched. */
export async function startTextReader(): Promise<TextReader> {
  const worker = await startWorker();
  let stopped = false;
  return {
    async read(picture) {
      // tesseract.js would throw this in the page, and never settle its promise.
      if (stopped) throw new Error('It was stopped');
      return (await worker.recognize(picture)).data;
    },
    stop() {
      stopped = true;
      void worker.terminate();
    },
  };
}

async function startWorker(): Promise<Worker> {
  const { createWorker, OEM, PSM } = await loadEngine();
  const worker = await new Promise<Worker>((resolve, reject) => {
    const options = {
      workerPath: `${FOLDER}/worker.min.js`,
      corePath: FOLDER,
      langPath: FOLDER,
      gzip: false,
      workerBlobURL: false,
      // By default it keeps a copy of the model in a database that nothing would ever delete.
      cacheMethod: 'none',
      // Without this handler, a failure is thrown in the page and the promise never settles.
      errorHandler: reject,
    };
    createWorker('eng', OEM.LSTM_ONLY, options).then(resolve, reject);
  });
  await worker.setParameters({
    tessedit_char_whitelist: '0123456789:;.',
    tessedit_pageseg_mode: PSM.SINGLE_LINE,
  });
  return worker;
}

async function loadEngine(): Promise<typeof import('tesseract.js')> {
  try {
    // Fetch the model first, as a connection check: Chromium never retries a dynamic import that has failed, and
    // tesseract.js leaves a worker running that could not fetch its model.
    const answer = await fetch(MODEL);
    if (!answer.ok) throw new Error(`${MODEL}: ${answer.status}`);
    await answer.arrayBuffer();
    return await import('tesseract.js');
  } catch (failure) {
    console.error(failure);
    throw new Error('could not load');
  }
}
