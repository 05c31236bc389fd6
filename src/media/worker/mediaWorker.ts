import { type JobNews, type JobOrder, mediaJobs } from './mediaJobs.ts';

self.onmessage = async ({ data: { name, input, port } }: MessageEvent<JobOrder>) => {
  const tell = (news: JobNews<unknown>) => port.postMessage(news);
  const cancelling = new AbortController();
  port.onmessage = () => cancelling.abort();
  const controls = { signal: cancelling.signal, report: (report: number) => tell({ report }) };
  await mediaJobs[name](input, controls).then(
    (result) => tell({ result }),
    (error) => tell(hasLostAScript(error) ? { lacksCode: true } : { result: null }),
  );
};

/** In the words of Chromium up to 155, which never asks for it again here. Newer ones need no new worker. */
const hasLostAScript = (error: unknown) =>
  String(error).includes('Failed to fetch dynamically imported module');
