/*
 * Joins the channels' starting data and their sync route into one subject.
 */
import type { Subject } from '../Subject.ts';
import { channelRoutes } from './channels.ts';
import { startingChannels } from './startingChannels.ts';

export const channels: Subject = { startingData: startingChannels, routes: [channelRoutes] };
