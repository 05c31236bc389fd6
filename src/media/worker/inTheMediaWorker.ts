import type { JobInput, JobName, JobNews, JobResult } from './mediaJobs.ts';

export interface JobOptions {
  readonly signal?: AbortSignal;
  readonly onReport?: (value: number) => void;
  /** What in the input moves to the worker, such as a stream. */
  readonly transfer?: Transferable[];
}

interface RunningWorker {
  readonly worker: Worker;
  /** How many it still does. */
  jobs: number;
}

let running: RunningWorker | null = null;

/** Runs a job away from the page's thread. Null when it failed or was cancelled; it never throws. */
export function inTheMediaWorker<Name extends JobName>(
  name: Name,
  input: JobInput<Name>,
  { signal, onReport, transfer = [] }: JobOptions = {},
): Promise<JobResult<Name> | null> {
  if (signal?.aborted || typeof Worker === 'undefined') return Promise.resolve(null);
  const its = theWorker();
  const { worker } = its;
  its.jobs++;
  const { port1: ours, port2: port } = new MessageChannel();
  return new Promise((resolve) => {
    const over = new AbortController();
    const end = (result: JobResult<Name> | null) => {
      over.abort();
      ours.close();
      its.jobs--;
      if (running !== its && !its.jobs) worker.terminate();
      resolve(result);
    };
    const cancel = () => {
      ours.postMessage('cancel');
      end(null);
    };
    signal?.addEventListener('abort', cancel, { signal: over.signal });
    worker.addEventListener('error', cancel, { signal: over.signal });
    ours.onmessage = ({ data }: MessageEvent<JobNews<JobResult<Name>>>) => {
      if ('report' in data) return onReport?.(data.report);
      // The next job has a new worker. This one may still be taking in what somebody says.
      if ('lacksCode' in data && running === its) running = null;
      end('result' in data ? data.result : null);
    };
    worker.postMessage({ name, input, port }, [port, ...transfer]);
  });
}

function theWorker(): RunningWorker {
  if (running) return running;
  const worker = new Worker(new URL('./mediaWorker.ts', import.meta.url), { type: 'module' });
  const its = { worker, jobs: 0 };
  // One that could not be loaded, or broke, is made anew for the next job.
  worker.addEventListener('error', () => {
    worker.terminate();
    if (running === its) running = null;
  });
  running = its;
  return its;
}
