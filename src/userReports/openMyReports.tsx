import { Pages } from '../ui/pages/Pages.ts';
import { pushPage } from '../ui/pages/pushPage.ts';
import { writeAReport } from './writeAReport.tsx';

const name = 'myReports';

export async function openMyReports(): Promise<void> {
  const { MyReportsPage } = await import('./MyReportsPage.tsx');
  if (Pages.top === name) return;
  const wantsToWrite = await pushPage<true>((close) => <MyReportsPage onWrite={() => close(true)} />, {
    name,
  });
  if (wantsToWrite) await writeAReport();
}
