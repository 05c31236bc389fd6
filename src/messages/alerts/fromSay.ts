/*
 * Turns the `say` object of a server event into the app's own title and body. `ServerWords.retell`
 * tries `fromSay` first; a null from here sends it on to `fromTheOldWords`, and then to the words
 * as written. `say.key` picks the case, and the helpers below narrow down news of policies and
 * accounts. Nothing is kept between calls.
 */
import { type JsonObject, optionalInt, textForm } from '../../network/contractReaders.ts';
import type { TextValues } from '../../ui/texts/PttLocalizations.ts';
import {
  type AlertWords,
  aColleague,
  callForHelp,
  invitation,
  type NoticeKey,
  notice,
  readyToInstall,
  restrictionIsOver,
  whatWasSent,
  whereSaid,
} from './phrasings.ts';

const text = (value: unknown) => textForm(value).trim();
/**
 * Compares the text form, so whatever does not read exactly `true` counts as not set.
 */
const isSet = (value: unknown) => textForm(value) === 'true';
/**
 * A count that is missing is taken as 0.
 */
const isAny = (say: JsonObject, key: string) => (optionalInt(say, key) ?? 0) >= 1;

/**
 * Newer servers name what happened in a `say` object. Null where it is unknown, or lacks what its words need. `name` is
 * whoever did it.
 */
export function fromSay(
  say: JsonObject,
  name: string,
  body: string,
  automaticSender: string,
): AlertWords | null {
  // Trimmed, so that a place or channel of mere spaces counts as missing and gives null below.
  const [key, place, channel] = [text(say.key), text(say.place), text(say.channel)];
  switch (key) {
    case 'emergency_alert':
      return { title: notice('emergencyAlert.title'), body };
    case 'sos.near':
    case 'sos.lastSeen':
      return place ? callForHelp(name, notice(key, { place })) : null;
    case 'sos.inChat':
    case 'sos.field':
      return callForHelp(name, notice(key));
    case 'call.ringing':
      return { title: aColleague(name), body: notice('ring.text') };
    case 'call.over':
      return { title: notice('call.ended'), body: '' };
    case 'invite':
      return channel ? invitation(channel, aColleague(name)) : null;
    case 'update': {
      const ready = readyToInstall(text(say.platform), text(say.version));
      return ready ? { title: notice('wake.update'), body: ready } : null;
    }
    case 'restriction.over':
      // With a count of 2 the body is `restriction.someBack`; with 0 or no count it is
      // `restriction.allBack`.
      return restrictionIsOver(!isAny(say, 'count'));
    case 'system':
      return { title: automaticSender, body };
    case 'report.answer':
      return { title: notice('report.title'), body };
    case 'news.untitled':
      return { title: notice('wake.notice'), body };
    case 'message':
      return {
        title: whereSaid(text(say.scope), aColleague(name)),
        body: whatWasSent(text(say.what)) ?? body,
      };
    case 'policy':
      // `say.body` is a code word here, while `body` is the sentence that the server wrote.
      return { title: policyTitle(say), body: text(say.body) === 'counts' ? whatWasTurned(say) : body };
    case 'account':
      return accountChange(say);
    case 'account.many':
      return account('many', 'manyText');
    default:
      return null;
  }
}

function policyTitle(say: JsonObject): string {
  // One of these three levels decides the title by itself; `warned` matters only without one.
  const level = text(say.level);
  if (level === 'orange' || level === 'red' || level === 'black') return notice(`warning.${level}`);
  return notice(isSet(say.warned) ? 'policy.fromOperator' : 'policy.changed');
}

function whatWasTurned(say: JsonObject): string {
  // On 2 and off 0 gives `policy.on`, on 2 and off 1 gives `policy.both`, on 0 and off 1 gives
  // `policy.off`.
  if (!isAny(say, 'off')) return notice('policy.on');
  return notice(isAny(say, 'on') ? 'policy.both' : 'policy.off');
}

function accountChange(say: JsonObject): AlertWords | null {
  const [rank, team, name, role] = [text(say.rank), text(say.team), text(say.name), text(say.role)];
  switch (text(say.change)) {
    case 'rank':
      return rank ? account(isSet(say.up) ? 'rankUp' : 'rank', 'rankNow', { rank }) : null;
    case 'team_rank':
      return rank ? account(isSet(say.up) ? 'teamUp' : 'teamRank', 'teamRankNow', { rank }) : null;
    case 'team':
      // Having no team is news as well, so an empty team gets its own words where an empty rank,
      // name or role gives null.
      return account('team', team ? 'teamNow' : 'noTeam', { team });
    case 'name':
      return name ? account('name', 'nameNow', { name }) : null;
    case 'name_refused':
      return account('nameRefused', 'why');
    case 'role':
      return role ? account('role', 'roleNow', { role }) : null;
    case 'picture':
      return isSet(say.ok) ? account('pictureOk', 'pictureOkText') : account('pictureRefused', 'why');
    case 'bio':
      return isSet(say.ok) ? account('bioOk', 'bioOkText') : account('bioRefused', 'why');
    default:
      return null;
  }
}

/**
 * Cuts the prefix off the `account.` keys: `account.rankUp` is passed as `rankUp`, and a key that
 * has no text does not compile.
 */
type AccountKey<Key = NoticeKey> = Key extends `account.${infer Rest}` ? Rest : never;

function account(titleKey: AccountKey, bodyKey: AccountKey, values: TextValues = {}): AlertWords {
  return { title: notice(`account.${titleKey}`), body: notice(`account.${bodyKey}`, values) };
}
