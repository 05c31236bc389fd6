import type { Subject } from '../Subject.ts';
import { callRoutes } from './calls.ts';

export const calls: Subject = { routes: [callRoutes] };
