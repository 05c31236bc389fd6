/*
 * Registers the maker's newer and older routes as one subject.
 */
import type { Subject } from '../Subject.ts';
import { makerRoutes } from './maker.ts';
import { olderServiceRoutes } from './olderService.ts';

export const maker: Subject = { otherRoutes: [makerRoutes, olderServiceRoutes] };
