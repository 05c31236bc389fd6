/*
 * Joins the routes for apps' own reports and people's reports into one subject, which starts with
 * empty lists and answers a repeated user report with 429.
 */
import type { Statuses } from '../Refusal.ts';
import type { Subject } from '../Subject.ts';
import type { ReportRecords } from './records.ts';
import { reportRoutes } from './reports.ts';
import { userReportRoutes } from './userReports.ts';

const refusals = { customer_report_duplicate: 429 };

declare module '../Refusal.ts' {
  interface Refusals extends Statuses<typeof refusals> {}
}

export const reports: Subject = {
  startingData: (): ReportRecords => ({ reports: [], userReports: [] }),
  routes: [reportRoutes, userReportRoutes],
  refusals,
};
