import { readText } from '../host/readers.ts';
import { type MessagePriority, readMessagePriority } from '../messages/MessagePriority.ts';
import { whoSentIt } from '../messages/whoSentIt.ts';
import {
  type JsonObject,
  jsonObject,
  optionalDateTime,
  optionalString,
  parseInteger,
  textForm,
  unreadable,
} from '../network/contractReaders.ts';

/** An announcement by those who run a branch. */
export interface NoticeItemEntity {
  /** Such as `notice-12`. */
  readonly uniqueId: string;
  readonly title: string;
  readonly description: string;
  readonly customLink: string | null;
  readonly showStyle: string;
  readonly showTimes: number;
  readonly showEveryMinutes: number;
  readonly startsAt: Date | null;
  readonly endsAt: Date | null;
  /** `central` is the maker, `branch` the branch, anything else the person's manager. */
  readonly origin: string;
  readonly severity: string;
  /** The connected system that sent it, and who typed it there. */
  readonly systemName: string | null;
  readonly author: string | null;
  readonly priority: MessagePriority;
  readonly speakRequested: boolean;
  /** The server holds a recording of it. */
  readonly serverSpeech: boolean;

  // Known only on this device.
  readonly receivedAt: Date | null;
  readonly read: boolean;
  readonly shownCount: number;
  readonly lastShownAt: Date | null;
}

export const NoticeItemEntity = {
  /** Fails with a SyntaxError where something else stands in the place of a text. */
  fromJson(value: unknown): NoticeItemEntity {
    const json = jsonObject(value);
    return {
      uniqueId: text(json, 'unique_id') ?? '',
      title: text(json, 'title') ?? '',
      description: text(json, 'description') ?? '',
      customLink: text(json, 'custom_link'),
      showStyle: text(json, 'show_style') ?? 'once',
      showTimes: whole(json.show_times) ?? 1,
      showEveryMinutes: whole(json.show_every_minutes) ?? 0,
      startsAt: optionalDateTime(json, 'starts_at'),
      endsAt: optionalDateTime(json, 'ends_at'),
      origin: text(json, 'origin') ?? 'owner',
      severity: text(json, 'severity') ?? 'info',
      systemName: optionalString(json, 'system_name'),
      author: optionalString(json, 'author'),
      priority: readMessagePriority(json.priority),
      speakRequested: json.speak_requested === true,
      serverSpeech: json.server_speech === true,
      receivedAt: null,
      read: false,
      shownCount: 0,
      lastShownAt: null,
    };
  },

  /** Null where no system has named itself or an author. */
  sentBy: ({ author, systemName }: NoticeItemEntity): string | null =>
    whoSentIt(author, '', systemName) || null,
};

function text(json: JsonObject, key: string): string | null {
  const value = json[key] ?? null;
  return value === null ? null : (readText(value) ?? unreadable(`${key} must be a text.`));
}

function whole(value: unknown): number | null {
  return typeof value === 'number' ? Math.trunc(value) : parseInteger(textForm(value));
}
