/*
 * Groups the customer and manifest routes into one subject, in two lists.
 */
import type { Subject } from '../Subject.ts';
import { customerRoutes } from './customer.ts';
import { manifestRoutes } from './manifest.ts';

export const organisation: Subject = { routes: [customerRoutes], otherRoutes: [manifestRoutes] };
