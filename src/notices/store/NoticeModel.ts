/*
 * Converts notices to and from rows of the local database. Times are stored as milliseconds and
 * flags as 1 or 0. The two directions are not mirror images: the time of receipt, the read mark
 * and the showings are only read here, so that writing a fetched notice can't reset them. The
 * property names of `toMap` become column names and parameters in `insertOrUpdate`, so renaming
 * one changes the SQL.
 */
import { readInt, readText } from '../../host/readers.ts';
import { readMessagePriority } from '../../messages/MessagePriority.ts';
import { optionalString, textForm } from '../../network/contractReaders.ts';
import type { Row } from '../../storage/database/LocalDatabase.ts';
import type { NoticeItemEntity } from '../NoticeItemEntity.ts';

/** A notice as a row of the `notices` table. */
export const NoticeModel = {
  /** The columns that follow the server. The person's own marks are not among them. */
  toMap: (notice: NoticeItemEntity) => ({
    uniqueId: notice.uniqueId,
    title: notice.title,
    description: notice.description,
    customLink: notice.customLink,
    show_style: notice.showStyle,
    show_times: notice.showTimes,
    show_every_minutes: notice.showEveryMinutes,
    starts_at: notice.startsAt?.getTime() ?? null,
    expires_at: notice.endsAt?.getTime() ?? null,
    origin: notice.origin,
    severity: notice.severity,
    system_name: notice.systemName,
    author: notice.author,
    priority: notice.priority,
    speak_requested: Number(notice.speakRequested),
    server_speech: Number(notice.serverSpeech),
  }),

  // Columns that can't be read fall back to a plain notice: style "once", one showing, no gap,
  // severity "info". A flag is true only for the number 1.
  fromMap: (row: Row): NoticeItemEntity => ({
    uniqueId: textForm(row.uniqueId),
    title: textForm(row.title),
    description: textForm(row.description),
    customLink: readText(row.customLink),
    showStyle: readText(row.show_style) ?? 'once',
    showTimes: readInt(row.show_times) ?? 1,
    showEveryMinutes: readInt(row.show_every_minutes) ?? 0,
    startsAt: time(row.starts_at),
    endsAt: time(row.expires_at),
    origin: readText(row.origin) ?? 'owner',
    severity: readText(row.severity) ?? 'info',
    systemName: optionalString(row, 'system_name'),
    author: optionalString(row, 'author'),
    priority: readMessagePriority(row.priority),
    speakRequested: row.speak_requested === 1,
    serverSpeech: row.server_speech === 1,
    receivedAt: time(row.received_at),
    read: row.read === 1,
    shownCount: readInt(row.shown_count) ?? 0,
    lastShownAt: time(row.last_shown_at),
  }),
};

/**
 * A missing time has to stay null, as `new Date(null)` would be the start of 1970. A stored 0 is a
 * real time and is kept.
 */
function time(value: unknown): Date | null {
  const milliseconds = readInt(value);
  return milliseconds === null ? null : new Date(milliseconds);
}
