/*
 * Gathers the chat's parts into one `Subject`: the starting data, the sets of routes and the table
 * of refusals. The table is used twice, as a value in the exported object and as a type that
 * widens the shared `Refusals` interface, so a code added to it reaches both.
 */
import type { Statuses } from '../Refusal.ts';
import type { Subject } from '../Subject.ts';
import { actionRoutes } from './actions.ts';
import { colleagueRoutes } from './colleagues.ts';
import { factRoutes } from './facts.ts';
import { historyRoutes } from './history.ts';
import { inboxRoutes } from './inbox.ts';
import { livePlaceRoutes } from './livePlaces.ts';
import { mediaRoutes } from './media/mediaRoutes.ts';
import { searchRoutes } from './search.ts';
import { sendRoutes } from './sending.ts';
import { startingChat } from './startingChat.ts';

/**
 * Many codes share an HTTP status, so the code has to tell the cases apart: an expired medium and
 * one already opened both give 410, while one that is gone gives 404.
 */
const refusals = {
  customer_chat_menu_off: 403,
  customer_chat_not_yours: 403,
  customer_chat_not_allowed: 403,
  customer_chat_read_only: 403,
  customer_chat_restricted: 403,
  customer_chat_blocked: 403,
  customer_chat_block_outranked: 403,
  customer_chat_message_not_found: 404,
  customer_chat_person_not_found: 404,
  customer_chat_bad_message: 422,
  customer_chat_too_fast: 429,
  customer_chat_image_not_allowed: 403,
  customer_chat_video_not_allowed: 403,
  customer_chat_file_not_allowed: 403,
  customer_chat_timed_image_not_allowed: 403,
  customer_chat_bad_image: 422,
  customer_chat_attachment_too_large: 413,
  customer_chat_attachment_over_your_limit: 413,
  customer_chat_attachment_type_not_supported: 422,
  customer_chat_attachment_unreadable: 422,
  customer_chat_attachment_branch_full: 507,
  customer_chat_attachment_no_room: 507,
  customer_chat_attachment_not_stored: 500,
  customer_chat_media_not_on_web: 403,
  customer_chat_media_expired: 410,
  customer_chat_media_already_opened: 410,
  customer_chat_media_gone: 404,
};

/**
 * Declaration merging takes the keys from the table at compile time and leaves nothing behind at
 * run time.
 */
declare module '../Refusal.ts' {
  interface Refusals extends Statuses<typeof refusals> {}
}

export const chat: Subject = {
  startingData: startingChat,
  routes: [
    historyRoutes,
    sendRoutes,
    mediaRoutes,
    actionRoutes,
    livePlaceRoutes,
    inboxRoutes,
    searchRoutes,
    factRoutes,
    colleagueRoutes,
  ],
  refusals,
};
