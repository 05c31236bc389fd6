import type { Subject } from '../Subject.ts';
import type { ReportRecords } from './records.ts';
import { reportRoutes } from './reports.ts';

export const reports: Subject = {
  startingData: (): ReportRecords => ({ reports: [] }),
  routes: [reportRoutes],
};
