import type { ImageSendFailure } from '../../chat/uploads/ImageSendOutcome.ts';
import type { ChatMessage } from '../../messages/ChatMessage.ts';
import type { ConversationId } from '../../messages/ConversationId.ts';
import type { PhotoSendOptions } from './PhotoSendOptions.ts';

/** `waiting`: for an earlier send, for a line, or because the server has asked for a pause before the next try. */
export type PictureProgress = 'waiting' | 'going' | 'arrived' | 'refused';

export interface PictureBeingSent {
  readonly file: File;
  /** Stays the same when it is sent again. */
  readonly clientKey: string;
  /** Among the pictures that were picked, counted from 0. */
  readonly place: number;
  readonly progress: PictureProgress;
  /** Why it was refused. */
  readonly failure?: ImageSendFailure;
  /** An earlier try had no answer. */
  readonly mayHaveArrived?: boolean;
}

/** The pictures of one send, shown as one card until their messages are. */
export interface SendOnItsWay {
  /** Tells it from a later send. */
  readonly id: number;
  readonly conversation: ConversationId;
  readonly pictures: readonly PictureBeingSent[];
  /** It goes with the first picture. */
  readonly caption: string;
  /** Empty for a send of one item. */
  readonly groupKey: string;
  readonly options: PhotoSendOptions;
  /** Only a message with a higher id can be one of these pictures: none while they wait for an earlier send. */
  readonly sentAfter: number;
}

/** Nothing is going any more: what is left was refused. */
export const hasEnded = ({ pictures }: Pick<SendOnItsWay, 'pictures'>): boolean =>
  pictures.every(({ progress }) => progress === 'refused');

export function markAt(
  send: SendOnItsWay,
  place: number,
  mark: Pick<PictureBeingSent, 'progress' | 'failure' | 'mayHaveArrived'>,
): SendOnItsWay {
  return {
    ...send,
    pictures: send.pictures.map((one) => (one.place === place ? { ...one, ...mark } : one)),
  };
}

/** Null when everything arrived. A caption that has arrived is not sent a second time. */
export function onlyTheRefused(send: SendOnItsWay): SendOnItsWay | null {
  const pictures = send.pictures.filter(({ progress }) => progress === 'refused');
  const caption = pictures[0]?.place === 0 ? send.caption : '';
  return pictures.length > 0 ? { ...send, pictures, caption } : null;
}

/** Whether the message looks like one of its pictures. */
export function standsInFor(send: SendOnItsWay, message: ChatMessage): boolean {
  if (hasEnded(send) || !message.mine || !message.hasImage) return false;
  return message.id > send.sentAfter && message.groupKey === send.groupKey;
}
