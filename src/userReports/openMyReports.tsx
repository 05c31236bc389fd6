/*
 * Shows the page of reports, unless it is on top already, and opens the report form after that
 * page has closed with the wish to write.
 */
import { openWhenLoaded } from '../ui/pages/openWhenLoaded.ts';
import { Pages } from '../ui/pages/Pages.ts';
import { pushPage } from '../ui/pages/pushPage.ts';
import { writeAReport } from './writeAReport.tsx';

const name = 'myReports';

export async function openMyReports(): Promise<void> {
  const wantsToWrite = await openWhenLoaded(import('./MyReportsPage.tsx'), async ({ MyReportsPage }) =>
    Pages.top === name
      ? undefined
      : pushPage<true>((close) => <MyReportsPage onWrite={() => close(true)} />, { name }),
  );
  if (wantsToWrite) await writeAReport();
}
