import { expect, it, vi } from 'vitest';
import { inTheMediaWorker } from './inTheMediaWorker.ts';
import type { JobNews, JobOrder } from './mediaJobs.ts';

const made: WorkerInTest[] = [];

class WorkerInTest extends EventTarget {
  private readonly jobs: JobOrder[] = [];
  hasEnded = false;

  constructor() {
    super();
    made.push(this);
  }

  postMessage(job: JobOrder) {
    this.jobs.push(job);
  }

  terminate() {
    this.hasEnded = true;
  }

  says(news: JobNews<unknown>, ofJob: number) {
    this.jobs[ofJob]?.port.postMessage(news);
  }
}

it('has a new worker after a script got lost, and the old one ends with what somebody says into it', async () => {
  vi.stubGlobal('Worker', WorkerInTest);
  const note = inTheMediaWorker('encodeVoice', new ReadableStream());
  const facts = inTheMediaWorker('videoFacts', new Blob());
  // Ends the second job only. The note still runs there, so that worker may not be terminated yet.
  made[0]?.says({ lacksCode: true }, 1);
  expect(await facts).toBeNull();

  const again = inTheMediaWorker('videoFacts', new Blob());
  expect(made.map(({ hasEnded }) => hasEnded)).toEqual([false, false]);
  made[0]?.says({ result: 'all of it' }, 0);
  made[1]?.says({ result: 'its facts' }, 0);
  expect(await Promise.all([note, again])).toEqual(['all of it', 'its facts']);
  // The first worker went with its last job; the second stays, idle, for the next one.
  expect(made.map(({ hasEnded }) => hasEnded)).toEqual([true, false]);
});
