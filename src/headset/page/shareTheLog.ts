/*
 * Builds the log in memory, with the header first, then the test results, then the kept events in
 * their order. The Android host gets the file through the share channel, and a browser downloads
 * it.
 */
import { LiveDebug } from '../../diagnostics/LiveDebug.ts';
import { LiveDebugEvent } from '../../diagnostics/LiveDebugEvent.ts';
import { shareChannel } from '../../host/channels/shareChannel.ts';
import { startDownload } from '../../host/files/startDownload.ts';
import { inAndroidHost } from '../../host/inAndroidHost.ts';
import { HeadsetTestRun } from '../runs/HeadsetTestRun.ts';
import type { TheTestResults } from '../runs/TheTestResults.ts';

/** Gives everything that the tests have found to another app, one JSON object a line. A browser saves the file. */
export async function shareTheLog(results: TheTestResults): Promise<void> {
  const lines = [
    { header: await LiveDebug.instance.collectHeader() },
    { results: results.all().map(HeadsetTestRun.toJson) },
    ...LiveDebug.instance.kept.map(LiveDebugEvent.toJson),
  ];
  // JSON.stringify escapes line breaks inside strings, so an object cannot spill onto a second
  // line. The last line ends with a newline too.
  const text = lines.map((line) => `${JSON.stringify(line)}\n`).join('');
  // Some file systems refuse colons in names, so 10:20:30 becomes 10-20-30.
  const name = `corvane-headset-check-${new Date().toISOString().replaceAll(':', '-')}.jsonl`;
  const file = new File([text], name, { type: 'application/jsonl' });
  if (inAndroidHost) await shareChannel.share({ text: name, file });
  else startDownload(file, name);
}
