/*
 * Follows a live location while it is shared: its sender reports moves or stops it, and the
 * helpers check coordinates and reckon the time left. Both routes change the content that
 * `ownShare` returns, with no separate step to save it.
 */
import type { FastifyInstance } from 'fastify';
import type { PracticeServer } from '../PracticeServer.ts';
import { Refusal } from '../Refusal.ts';
import { type Asked, type Chatter, chatApi } from './Chatter.ts';
import type { Content, Place } from './records.ts';

type Share = Extract<Content, { kind: 'live_location' }>;

export function livePlaceRoutes(api: FastifyInstance, server: PracticeServer): void {
  const chat = chatApi(api, server);

  chat.post('/live-location/moved', (chatter, asked) => {
    const share = ownShare(chatter, asked);
    // Losing the right ends the share for good, as `stopped` isn't set back here. It must precede
    // the reckoning below, so that this very move is already turned down.
    if (!chatter.may('send_live_location')) share.stopped = true;
    const sharing = secondsLeftOf(share) > 0;
    if (sharing) Object.assign(share, { place: placeIn(asked), movedAt: new Date() });
    return { sharing };
  });

  chat.post('/live-location/stop', (chatter, asked) => {
    ownShare(chatter, asked).stopped = true;
    return { sharing: false };
  });
}

export function secondsLeftOf({ until, stopped }: Share): number {
  // Rounded up, so 200 ms left still count as 1 second and 0 means that the share is over.
  return stopped ? 0 : Math.max(0, Math.ceil((until.getTime() - Date.now()) / 1000));
}

export function readPlace({ latitude, longitude }: Asked): Place | null {
  if (typeof latitude !== 'number' || typeof longitude !== 'number') return null;
  // The limits themselves are allowed. NaN fails both comparisons and gives null.
  return Math.abs(latitude) <= 90 && Math.abs(longitude) <= 180 ? { latitude, longitude } : null;
}

export function placeIn(asked: Asked): Place {
  const place = readPlace(asked);
  if (!place) throw new Refusal('customer_chat_bad_message');
  return place;
}

function ownShare(chatter: Chatter, asked: Asked): Share {
  const { senderId, content } = chatter.find(asked.message_id).message;
  if (senderId !== chatter.person.id || content.kind !== 'live_location') {
    throw new Refusal('customer_chat_not_allowed');
  }
  return content;
}
