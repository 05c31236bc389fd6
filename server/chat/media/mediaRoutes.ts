/*
 * Sends the files of messages, whole or in a smaller form, and takes the voice of an SOS.
 * Downloads by upload id and by message id meet in `serve`, which searches the chatter's own
 * conversations, asks `whyNotServed`, notes the opening, gets the bytes from `inSize` and streams
 * them through `paced`. The check has to come before the noting: a view-once file already marked
 * as opened would be refused on its first view.
 */
import { Readable } from 'node:stream';
import { setTimeout as pause } from 'node:timers/promises';
import type { FastifyInstance, FastifyReply } from 'fastify';
import type { PracticeServer } from '../../PracticeServer.ts';
import { Refusal } from '../../Refusal.ts';
import { type Chatter, chatApi, chatterOf } from '../Chatter.ts';
import { messageRights } from '../messageRights.ts';
import type { Message } from '../records.ts';
import { smaller } from './measuring.ts';
import { whyNotServed } from './mediaAnswer.ts';
import type { MediaStorage, Upload } from './records.ts';
import { attachSosVoice } from './uploading.ts';
import { disappears, uploadOf } from './uploadsKept.ts';

const sizes = ['original', 'thumb', 'poster', 'small'] as const;
type Size = (typeof sizes)[number];
type ById = { Params: { id: string }; Querystring: { poster?: string } };

export function mediaRoutes(api: FastifyInstance, server: PracticeServer): void {
  chatApi(api, server).post('/sos/voice', attachSosVoice);

  // A HEAD would spend a picture that nobody gets to see.
  const options = { exposeHeadRoute: false };
  for (const size of sizes) {
    api.get<ById>(`/chat/media/:id/${size}`, options, (request, reply) => {
      const id = Number(request.params.id);
      return serve(reply, chatterOf(server, request), (message) => uploadOf(message)?.id === id, size);
    });
  }
  for (const path of ['/chat/image/:id', '/chat/attachment/:id']) {
    api.get<ById>(path, options, (request, reply) => {
      const id = Number(request.params.id);
      // These addresses name a message rather than an upload, and choose between the poster and
      // the whole file by the query.
      const size = request.query.poster === '1' ? 'poster' : 'original';
      return serve(reply, chatterOf(server, request), (message) => message.id === id, size);
    });
  }
}

async function serve(reply: FastifyReply, chatter: Chatter, isMeant: (one: Message) => boolean, size: Size) {
  // Several messages may share one upload after forwarding, so an SOS that this chatter may not
  // see is passed over and the search goes on to the next match.
  const message = chatter.conversations
    .flatMap((conversation) => chatter.messagesIn(conversation).map((message) => ({ message, conversation })))
    .filter((found) => isMeant(found.message))
    .find((found) => found.message.content.kind !== 'sos' || messageRights(chatter, found).see_sos)?.message;
  const upload = message && uploadOf(message);
  // An unknown id, an SOS kept from the chatter and a message without a file all get the same
  // refusal.
  if (!message || !upload) throw new Refusal('customer_chat_media_gone');
  const refusal = whyNotServed(chatter, message, upload);
  if (refusal) throw new Refusal(refusal);
  const { id } = chatter.person;
  // `??=` keeps the first opening, so fetching again wins no time: with 60 seconds, opened at
  // 12:00:00 and again at 12:00:30, the file still ends at 12:01:00.
  if (size === 'original' && message.senderId !== id) upload.openedAt[id] ??= new Date();

  const { bytes, type } = await inSize(upload, size);
  if (!bytes) throw new Refusal('customer_chat_media_gone');
  // `no-store` keeps caches from answering later requests, which have to pass the check above
  // again.
  return reply
    .headers({
      'content-type': type,
      'content-length': bytes.length,
      'cache-control': 'no-store',
      'content-disposition': 'attachment',
    })
    .send(Readable.from(paced(bytes, chatter.organisation.chat.storage)));
}

async function inSize(upload: Upload, size: Size): Promise<{ bytes: Buffer | null; type: string }> {
  switch (size) {
    case 'original':
      return { bytes: upload.bytes, type: upload.mime };
    case 'poster':
      return { bytes: upload.poster, type: 'image/jpeg' };
    case 'small':
      return { bytes: upload.small, type: 'video/mp4' };
    case 'thumb': {
      const picture = upload.kind === 'image' ? upload.bytes : upload.poster;
      // A thumbnail spends nothing, so it must not show what can be spent.
      const bytes = picture && (await smaller(picture, disappears(upload) ? 'preview' : 'thumb'));
      return { bytes, type: 'image/webp' };
    }
  }
}

/**
 * Takes the storage settings rather than a number, so that a changed speed is read anew for the
 * next piece.
 */
async function* paced(bytes: Buffer, storage: MediaStorage): AsyncGenerator<Buffer> {
  for (let at = 0; at < bytes.length; ) {
    if (at > 0) await pause(100);
    // At 1,000,000 bytes a second a piece holds 100,000, sent ten times a second. Rounding up
    // keeps a tiny speed from giving 0, which would lift the limit; a speed of 0 does so on
    // purpose and yields the whole file at once. `subarray` cuts off an end beyond the last byte.
    const end = at + (Math.ceil(storage.bytesPerSecond / 10) || bytes.length);
    yield bytes.subarray(at, end);
    at = end;
  }
}
