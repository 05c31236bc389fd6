/*
 * Builds the titles and bodies that `fromSay` and `fromTheOldWords` share, so that an event reads
 * the same whichever of them recognised it. Each text is looked up through `notice`, which puts
 * `notice.` before the key and fills in the values.
 */
import type { notice as noticeTexts } from '../../ui/texts/en/notice.ts';
import { NoticeWords } from '../../ui/texts/NoticeWords.ts';
import type { TextValues } from '../../ui/texts/PttLocalizations.ts';

export interface AlertWords {
  readonly title: string;
  readonly body: string;
  /** Who calls for help. */
  readonly caller?: string;
}

/**
 * Taken from the English texts, so a misspelt key fails to compile.
 */
export type NoticeKey = keyof typeof noticeTexts;

export const notice = (key: NoticeKey, values: TextValues = {}): string =>
  NoticeWords.format(`notice.${key}`, values);

/**
 * `length` serves a string and a list alike: an empty one of either gets the title without a name.
 */
export const needsHelp = (name: string | readonly string[]): string =>
  name.length > 0 ? notice('sos.title', { name }) : notice('sos.titleNoName');

/**
 * Sets `caller` beside the title; the other builders leave it out, and `AppAlert.tryParse` then
 * keeps its empty default.
 */
export const callForHelp = (caller: string, body: string): AlertWords => ({
  title: needsHelp(caller),
  body,
  caller,
});

export const aColleague = (name: string): string => name || notice('colleague');

/**
 * `find` narrows a free string to a word that has a text. For any other scope, such as `private`,
 * the name alone is the title.
 */
export function whereSaid(scope: string, name: string): string {
  const place = (['team', 'branch', 'channel', 'group'] as const).find((one) => one === scope);
  return place ? notice(`message.${place}`, { name }) : name;
}

export function whatWasSent(what: string): string | null {
  if (what === 'message') return notice('message.any');
  return what === 'picture' || what === 'video' || what === 'file' ? notice(`message.${what}`) : null;
}

/**
 * Null for an unlisted platform or an empty version, since the sentence needs both.
 */
export function readyToInstall(platform: string, version: string): string | null {
  const known = (['android', 'ios', 'windows', 'macos'] as const).find((one) => one === platform);
  if (!version || !known) return null;
  return notice('update.text', { app: notice(`platform.${known}`), version });
}

export const invitation = (channel: string, name: string): AlertWords => ({
  title: notice('invite.title', { channel }),
  body: notice('invite.text', { name }),
});

export const restrictionIsOver = (allIsBack: boolean): AlertWords => ({
  title: notice('restriction.title'),
  body: notice(allIsBack ? 'restriction.allBack' : 'restriction.someBack'),
});
