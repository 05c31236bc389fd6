import type { JobInput, JobName, JobNews, JobResult } from './mediaJobs.ts';

export interface JobOptions {
  readonly signal?: AbortSignal;
  readonly onReport?: (value: number) => void;
  /** What in the input moves to the worker, such as a stream. */
  readonly transfer?: Transferable[];
}

let running: Worker | null = null;

/** Runs a job away from the page's thread. Null when it failed or was cancelled; it never throws. */
export function inTheMediaWorker<Name extends JobName>(
  name: Name,
  input: JobInput<Name>,
  { signal, onReport, transfer = [] }: JobOptions = {},
): Promise<JobResult<Name> | null> {
  if (signal?.aborted || typeof Worker === 'undefined') return Promise.resolve(null);
  const worker = theWorker();
  const { port1: ours, port2: port } = new MessageChannel();
  return new Promise((resolve) => {
    const over = new AbortController();
    const end = (result: JobResult<Name> | null) => {
      over.abort();
      ours.close();
      resolve(result);
    };
    const cancel = () => {
      ours.postMessage('cancel');
      end(null);
    };
    signal?.addEventListener('abort', cancel, { signal: over.signal });
    worker.addEventListener('error', cancel, { signal: over.signal });
    ours.onmessage = ({ data }: MessageEvent<JobNews<JobResult<Name>>>) =>
      'report' in data ? onReport?.(data.report) : end(data.result);
    worker.postMessage({ name, input, port }, [port, ...transfer]);
  });
}

function theWorker(): Worker {
  if (running) return running;
  const worker = new Worker(new URL('./mediaWorker.ts', import.meta.url), { type: 'module' });
  // One that could not be loaded, or broke, is made anew for the next job.
  worker.addEventListener('error', () => {
    worker.terminate();
    running = null;
  });
  running = worker;
  return worker;
}
