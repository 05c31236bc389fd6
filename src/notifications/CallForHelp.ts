import { readJson } from '../host/readers.ts';
import { AppAlert } from '../messages/alerts/AppAlert.ts';
import { type AlertWords, callForHelp, needsHelp } from '../messages/alerts/phrasings.ts';
import { namesOfCallers } from '../messages/callerOf.ts';
import { objectsAt, orNull } from '../messages/fields.ts';
import { type JsonObject, parseInteger, textForm } from '../network/contractReaders.ts';
import { NoticeWords } from '../ui/texts/NoticeWords.ts';
import { NoticeRoute } from './NoticeRoute.ts';

/**
 * One of those for whom the notification of an SOS stands. They all share it, and its payload keeps them: so any page,
 * and any later run of the app, can add somebody to it and take them from it.
 */
export interface CallForHelp extends NoticeRoute {
  /** Empty where nobody has told. */
  readonly caller: string;
  readonly title: string;
  readonly body: string;
}

export const CallForHelp = {
  of: (alert: AppAlert, account: string | null): CallForHelp => {
    const { caller, title, body } = alert;
    return { ...NoticeRoute.forAccount(NoticeRoute.forAlert(alert), account), caller, title, body };
  },

  /** The alert again, as far as its notification keeps it. A press hands on no words. */
  alertOf(call: NoticeRoute, words: AlertWords = callForHelp(call.alert && call.name, '')): AppAlert {
    const { alert: wakeId, person, by, channel: channelId, scope, group: groupId, at: messageId } = call;
    const { title, body, caller = '' } = words;
    const ids = { wakeId, channelId, groupId, messageId, actorUserId: person ?? by };
    return AppAlert.of({ kind: 'emergency', title, body, caller, scope, ...ids });
  },

  /**
   * A push tells of a call, and its channel tells of the same one to whoever comes onto it. What the caller asks in a chat is
   * another one, and so is an old one that the server lists later. The newest is the last.
   */
  add(calls: readonly CallForHelp[], call: CallForHelp): CallForHelp[] {
    const isTheSame = ({ alert, person, title, target }: CallForHelp) =>
      person === null || call.person === null
        ? alert === call.alert && (alert !== '' || title === call.title)
        : person === call.person && (target === call.target || alert === '');
    // The one on their own channel has no number, and goes on whatever is listed of another.
    const isLater = ({ alert, channel }: CallForHelp) =>
      Number(alert) > Number(call.alert) ||
      (alert !== '' && parseInteger(alert) === null && channel !== call.channel);
    const others = calls.filter((one) => !isTheSame(one) || isLater(one));
    return others.some(isTheSame) ? [call, ...others] : [...others, call];
  },

  /** A press leads to the newest. */
  encode(calls: readonly CallForHelp[]): string {
    const all = calls.map(toJson);
    return JSON.stringify({ ...all.at(-1), others: all.slice(0, -1) });
  },

  decode: (payload: string): CallForHelp[] =>
    orNull(readJson(payload), (json) => [...objectsAt(json, 'others'), json].flatMap(fromJson)) ?? [],

  /**
   * Names everybody once, the newest first: a phone cuts off the end of a long title. Where more is known of one of them,
   * each has a line.
   */
  inOneNotice(oldestFirst: readonly CallForHelp[]): { title: string; body: string } {
    const calls = oldestFirst.toReversed();
    const distinct = (texts: string[]) => [...new Set(texts)];
    const names = namesOfCallers(
      calls.map(({ person, by, caller }) => ({ userId: person ?? by, name: caller })),
    );
    const areNamed = calls.every(({ caller }) => caller);
    const bodies = distinct(calls.map(({ body }) => body));
    // The title has named the only one.
    const isOne = areNamed && names.length === 1;
    const lines = distinct(calls.map(({ title, body }) => NoticeWords.join(isOne ? '' : title, body)));
    return {
      title: areNamed ? needsHelp(names) : distinct(calls.map(({ title }) => title)).join(' · '),
      body: (bodies.length === 1 ? bodies : lines.filter(Boolean)).join('\n'),
    };
  },
};

const toJson = ({ caller, title, body, ...route }: CallForHelp): JsonObject => ({
  ...NoticeRoute.toJson(route),
  caller,
  title,
  body,
});

function fromJson(json: JsonObject): CallForHelp[] {
  const route = NoticeRoute.fromJson(json);
  const [caller, title, body] = [textForm(json.caller), textForm(json.title), textForm(json.body)];
  return route ? [{ ...route, caller, title: title || needsHelp(caller), body }] : [];
}
