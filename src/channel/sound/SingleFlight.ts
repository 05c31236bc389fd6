/**
 * Does a job once for all callers that ask for it while it runs. After the sound of a channel was closed, what began
 * before that is of no use any more, and the job is begun anew.
 */
export class SingleFlight {
  private running: { readonly generation: number; readonly job: Promise<void> } | null = null;

  run(generation: number, work: () => Promise<void>): Promise<void> {
    if (this.running?.generation === generation) return this.running.job;
    const job = work().finally(() => {
      if (this.running?.job === job) this.running = null;
    });
    this.running = { generation, job };
    return job;
  }
}
