import { NoticeWords } from '../../ui/texts/NoticeWords.ts';
import type { TextValues } from '../../ui/texts/PttLocalizations.ts';

export interface AlertWords {
  readonly title: string;
  readonly body: string;
}

export const notice = (key: string, values: TextValues = {}): string =>
  NoticeWords.format(`notice.${key}`, values);

export const needsHelp = (name: string): string =>
  name ? notice('sos.title', { name }) : notice('sos.titleNoName');

export const aColleague = (name: string): string => name || notice('colleague');

export function whereSaid(scope: string, name: string): string {
  return ['team', 'branch', 'channel', 'group'].includes(scope) ? notice(`message.${scope}`, { name }) : name;
}

export function whatWasSent(what: string): string | null {
  if (what === 'message') return notice('message.any');
  return ['picture', 'video', 'file'].includes(what) ? notice(`message.${what}`) : null;
}

export function readyToInstall(platform: string, version: string): string | null {
  if (!version || !['android', 'ios', 'windows', 'macos'].includes(platform)) return null;
  return notice('update.text', { app: notice(`platform.${platform}`), version });
}

export const invitation = (channel: string, name: string): AlertWords => ({
  title: notice('invite.title', { channel }),
  body: notice('invite.text', { name }),
});

export const restrictionIsOver = (allIsBack: boolean): AlertWords => ({
  title: notice('restriction.title'),
  body: notice(allIsBack ? 'restriction.allBack' : 'restriction.someBack'),
});
