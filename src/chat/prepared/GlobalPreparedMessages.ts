import { BehaviorSubject } from 'rxjs';
import { CustomerAccountScope } from '../../account/CustomerAccountScope.ts';
import type { AccountVisit } from '../../account/visit/AccountVisit.ts';
import { perVisit } from '../../account/visit/perVisit.ts';
import { readList, readText } from '../../host/readers.ts';
import { prefs } from '../../storage/SharedPrefsStorageService.ts';
import type { PlainKey } from '../../storage/StoredKey.ts';
import { storedJson } from '../storedJson.ts';
import { withoutRepeats } from './PreparedMessage.ts';

export const mostTexts = 5;
const shortest = 2;
export const longest = 160;

/** The person's own ready-made texts. Nobody else sees them, and they find them again after a sign-out. */
export class GlobalPreparedMessages {
  static readonly of = perVisit((visit) => new GlobalPreparedMessages(visit));

  /** On one line, and cut to the longest that is kept; empty when it is too short. */
  static sanitize(text: string): string {
    const line = text.replace(/\s+/g, ' ').trim();
    // By code points, so that no emoji is cut in half.
    return line.length < shortest ? '' : [...line].slice(0, longest).join('').trim();
  }

  readonly mine: BehaviorSubject<readonly string[]>;
  private readonly key: PlainKey;

  private constructor({ scopeId }: AccountVisit) {
    this.key = CustomerAccountScope.scopedKey('prepared_messages_global', scopeId);
    const stored = readList(storedJson(this.key)).flatMap((text) => readText(text) ?? []);
    this.mine = new BehaviorSubject<readonly string[]>(tidied(stored));
  }

  add(text: string): Promise<void> {
    return this.save([...this.mine.value, text]);
  }

  removeAt(index: number): Promise<void> {
    return this.save(this.mine.value.filter((_, place) => place !== index));
  }

  async reorder(from: number, to: number): Promise<void> {
    const moved = this.mine.value[from];
    if (moved === undefined) return;
    await this.save(this.mine.value.toSpliced(from, 1).toSpliced(Math.max(0, to), 0, moved));
  }

  save(texts: readonly string[]): Promise<void> {
    this.mine.next(tidied(texts));
    return prefs().setStringValue(this.key, JSON.stringify(this.mine.value));
  }
}

function tidied(texts: readonly string[]): string[] {
  return withoutRepeats(texts.map(GlobalPreparedMessages.sanitize)).slice(0, mostTexts);
}
