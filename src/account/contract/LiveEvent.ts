import { readInt, readObject } from '../../host/readers.ts';
import { optionalString, textForm } from '../../network/contractReaders.ts';

export const liveEventNames = [
  'live:membership-changed',
  'live:channel-changed',
  'live:account-changed',
  'live:members-changed',
  'live:message',
  'live:message-read',
  'live:resync-required',
  'live:alert',
  'live:channel-invite',
  'live:prepared-messages-changed',
  'live:group-chats-changed',
  'live:notice-stopped',
] as const;

export type LiveEventName = (typeof liveEventNames)[number];

/** Something changed for this account, told by the server while it is connected. */
export interface LiveEvent {
  readonly name: LiveEventName;
  readonly eventId: string;
  readonly sequence: number | null;
  readonly accountId: string | null;
  readonly channelId: string | null;
  readonly data: Readonly<Record<string, unknown>>;
}

export const LiveEvent = {
  /** Null for an event of another name and for a payload that is no object. */
  tryParse(name: string, payload: unknown): LiveEvent | null {
    const known = liveEventNames.find((one) => one === name);
    const event = readObject(payload);
    if (!known || !event) return null;
    return {
      name: known,
      eventId: textForm(event.event_id),
      sequence: readInt(event.sequence),
      accountId: optionalString(event, 'account_id'),
      channelId: optionalString(event, 'channel_id'),
      data: readObject(event.data) ?? {},
    };
  },

  /** What was done to the thing that changed, such as "added" or "deleted". */
  operation: (event: LiveEvent): string => textForm(event.data.operation),
};
