/*
 * Holds the operator's ready-made texts for one account visit and offers them by conversation. The
 * stored general list is there at once, while the group lists stay empty until an answer comes.
 * KeptFresh does the fetching and hands each answer to `take`, which publishes the lists and
 * writes the general one, with its revision, to the preferences under keys scoped to the account.
 */
import { BehaviorSubject } from 'rxjs';
import { CustomerAccountScope } from '../../account/CustomerAccountScope.ts';
import type { AccountVisit } from '../../account/visit/AccountVisit.ts';
import { perVisit } from '../../account/visit/perVisit.ts';
import { readInt, readList, readObject, readText } from '../../host/readers.ts';
import type { ConversationId } from '../../messages/ConversationId.ts';
import { type JsonObject, optionalString, parseInteger } from '../../network/contractReaders.ts';
import { prefs, type SharedPrefsStorageService } from '../../storage/SharedPrefsStorageService.ts';
import { KeptFresh } from '../KeptFresh.ts';
import { readEach } from '../requests/askTheChat.ts';
import { storedJson } from '../storedJson.ts';

const listKey = (scopeId: string) => CustomerAccountScope.scopedKey('prepared_messages_operator', scopeId);
const revisionKey = (scopeId: string) =>
  CustomerAccountScope.scopedKey('prepared_messages_revision', scopeId);

/** The ready-made texts that the operator hands out: a general list, which is stored, and one for each group chat. */
export class OperatorPreparedMessages {
  static readonly of = perVisit((visit) => new OperatorPreparedMessages(visit));

  /**
   * Works on the storage alone, from a scope id, so no visit is needed. Lists already held in
   * memory stay as they are.
   */
  static async forget(store: SharedPrefsStorageService, scopeId: string): Promise<void> {
    await Promise.all([store.removeKey(listKey(scopeId)), store.removeKey(revisionKey(scopeId))]);
  }

  readonly general: BehaviorSubject<readonly string[]>;
  readonly byGroup = new BehaviorSubject<ReadonlyMap<number, readonly string[]>>(new Map());
  private readonly scopeId: string;
  private readonly fresh: KeptFresh;

  private constructor(visit: AccountVisit) {
    this.scopeId = visit.scopeId;
    // Entries that are no text, or are blank after trimming, become an empty array, which
    // `flatMap` drops.
    const stored = readList(storedJson(listKey(visit.scopeId))).flatMap(
      (text) => readText(text)?.trim() || [],
    );
    this.general = new BehaviorSubject<readonly string[]>(stored);
    this.fresh = new KeptFresh(visit, {
      path: 'prepared-messages',
      freshFor: 300_000,
      changesWith: ['preparedMessagesMoved'],
      take: (data) => this.take(data),
    });
  }

  /** Fetches now, and from now on whenever they may have changed. */
  start(during: AccountVisit): void {
    this.fresh.start(during);
  }

  ensureFresh(): Promise<void> {
    return this.fresh.ensureFresh();
  }

  /** A group's own texts come first. */
  forConversation(conversation: ConversationId): readonly string[] {
    // A text may stand in both lists here; `mergePreparedMessages` is what removes repeats.
    if (conversation.scope !== 'group') return this.general.value;
    return [...(this.byGroup.value.get(conversation.groupId) ?? []), ...this.general.value];
  }

  private async take(data: JsonObject): Promise<void> {
    // Published before the early return below, since that compares the general list only and would
    // otherwise swallow a change in a group.
    this.byGroup.next(listsByGroup(readObject(data.by_group) ?? {}));
    const general = textsIn(data.messages);
    const list = JSON.stringify(general);
    const revision = readInt(data.revision) ?? 0;
    const store = prefs();
    const isKnown = revision === store.getIntValue(revisionKey(this.scopeId));
    // Both must match: a new revision with the same texts is still stored, and so are new texts
    // under an old revision.
    if (isKnown && list === JSON.stringify(this.general.value)) return;
    this.general.next(general);
    await Promise.all([
      store.setStringValue(listKey(this.scopeId), list),
      store.setIntValue(revisionKey(this.scopeId), revision),
    ]);
  }
}

function textsIn(list: unknown): string[] {
  return readEach(list, (json) => optionalString(json, 'text'));
}

function listsByGroup(json: JsonObject): Map<number, string[]> {
  const lists = Object.entries(json).map(([id, list]) => [parseInteger(id) ?? 0, textsIn(list)] as const);
  // An id that is no positive number is dropped: of the keys `4` and `x`, only 4 stays.
  return new Map(lists.filter(([id]) => id > 0));
}
