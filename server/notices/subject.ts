/*
 * Registers notices as a subject that starts with none for any branch.
 */
import type { Subject } from '../Subject.ts';
import { noticeRoutes } from './notices.ts';
import type { NoticeRecords } from './records.ts';

export const notices: Subject = {
  startingData: (): NoticeRecords => ({ notices: {} }),
  otherRoutes: [noticeRoutes],
};
