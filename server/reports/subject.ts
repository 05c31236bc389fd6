import type { Subject } from '../Subject.ts';
import { reportRoutes } from './reports.ts';

export const reports: Subject = { routes: [reportRoutes] };
