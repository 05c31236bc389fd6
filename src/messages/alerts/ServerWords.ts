import { readObject } from '../../host/readers.ts';
import { type JsonObject, parseInteger, textForm } from '../../network/contractReaders.ts';
import { DirectoryNames } from '../DirectoryNames.ts';
import { nameTheServerSent, whoSentIt } from '../whoSentIt.ts';
import { fromSay } from './fromSay.ts';
import { fromTheOldWords } from './fromTheOldWords.ts';
import { type AlertWords, notice } from './phrasings.ts';

/** The server writes its alerts in its own words. The app tells them in the words of its other notifications. */
export const ServerWords = {
  /** What is not recognised stays as the server wrote it. */
  retell(written: AlertWords, event: JsonObject, kind: string): AlertWords {
    const data = readObject(event.data) ?? {};
    const nameAt = (key: string) => nameTheServerSent(key in data ? data[key] : event[key]);
    const automaticSender = whoSentIt(nameAt('author'), notice('system.title'), nameAt('system_name'));
    const say = readObject(event.say ?? data.say);
    const sender = parseInteger(textForm(event.actor_user_id));
    // On a channel, people type what they are called.
    const name = DirectoryNames.instance.nameOr(textForm(say?.name), sender);
    return (
      (say && fromSay(say, name, written.body, automaticSender)) ??
      fromTheOldWords(kind, written, automaticSender) ??
      written
    );
  },
};
