import { type JobNews, type JobOrder, mediaJobs } from './mediaJobs.ts';

self.onmessage = async ({ data: { name, input, port } }: MessageEvent<JobOrder>) => {
  const tell = (news: JobNews<unknown>) => port.postMessage(news);
  const cancelling = new AbortController();
  port.onmessage = () => cancelling.abort();
  const controls = { signal: cancelling.signal, report: (report: number) => tell({ report }) };
  tell({ result: await mediaJobs[name](input, controls).catch(() => null) });
};
