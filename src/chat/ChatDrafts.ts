import { Subject } from 'rxjs';
import { CustomerAccountScope } from '../account/CustomerAccountScope.ts';
import type { AccountVisit } from '../account/visit/AccountVisit.ts';
import { perVisit } from '../account/visit/perVisit.ts';
import { ago } from '../host/ago.ts';
import { readInt, readObject, readText } from '../host/readers.ts';
import { addressKeyOf, type ConversationId, keyOf } from '../messages/ConversationId.ts';
import { optionalDateTime } from '../network/contractReaders.ts';
import { prefs } from '../storage/SharedPrefsStorageService.ts';
import { storedJson } from './storedJson.ts';
import { TeamAndBranch } from './TeamAndBranch.ts';

/** The message that a draft answers. */
export interface DraftReply {
  readonly id: number;
  /** Empty where nothing is quoted. */
  readonly quote: string;
}

interface Draft {
  readonly text: string;
  readonly at: Date;
  readonly reply: DraftReply | null;
}

/** Written for a team or a branch that the person has left. */
export interface LeftDraft {
  readonly conversation: ConversationId;
  /** Of that team or branch. */
  readonly name: string;
  readonly text: string;
}

const savedAfter = 400;
const mostDrafts = 50;
const keptFor = 14 * 86_400_000;

const keyFor = (scopeId: string) => CustomerAccountScope.scopedKey('chat_drafts', scopeId);

/** The unsent text of each conversation. */
export class ChatDrafts {
  static readonly of = perVisit((visit) => new ChatDrafts(visit));

  /** The device has no room for them: they last only as long as the page. */
  readonly notStored = new Subject<void>();
  /** The conversation whose draft has changed. */
  readonly changes = new Subject<ConversationId>();
  private readonly visit: AccountVisit;
  /** Laid over what is stored, until the person pauses. A blank one removes. */
  private readonly unsaved = new Map<string, Draft>();
  private timer: ReturnType<typeof setTimeout> | undefined;

  private constructor(visit: AccountVisit) {
    this.visit = visit;
    visit.add(() => this.saveNow());
    visit.add(TeamAndBranch.of(visit).names.subscribe(() => this.nameTheNameless()));
  }

  /** Empty when there is none. */
  read(conversation: ConversationId): string {
    return this.all().get(keyOf(conversation))?.text ?? '';
  }

  replyIn(conversation: ConversationId): DraftReply | null {
    return this.all().get(keyOf(conversation))?.reply ?? null;
  }

  /** Answers what it did before, where no reply is given. */
  write(conversation: ConversationId, text: string, reply = this.replyIn(conversation)): void {
    if (this.visit.isOver || (!text.trim() && !this.read(conversation))) return;
    this.unsaved.set(keyOf(conversation), { text, at: new Date(), reply });
    clearTimeout(this.timer);
    this.timer = setTimeout(() => this.saveNow(), savedAfter);
    this.changes.next(conversation);
  }

  /** What stands in no other place any more, now that this is the person's team or branch. */
  leftFor(conversation: ConversationId): readonly LeftDraft[] {
    const { scope } = conversation;
    if (scope !== 'team' && scope !== 'branch') return [];
    const start = `${addressKeyOf(conversation)}:`;
    return [...this.all()]
      .filter(([key]) => key.startsWith(start) && key !== keyOf(conversation))
      .map(([key, { text }]) => {
        const name = key.slice(start.length);
        return { conversation: { scope, name }, name, text };
      });
  }

  saveNow(): void {
    clearTimeout(this.timer);
    if (this.unsaved.size === 0) return;
    const drafts = [...this.all()].map(([name, { text, at, reply }]) => [
      name,
      { text, at: localIsoTime(at), ...(reply && { reply }) },
    ]);
    this.unsaved.clear();
    const [store, key] = [prefs(), keyFor(this.visit.scopeId)];
    if (drafts.length === 0) return void store.removeKey(key);
    void store
      .setStringValue(key, JSON.stringify(Object.fromEntries(drafts)))
      .then(() => store.isKept(key) || this.notStored.next());
  }

  /** Written before the server, or an earlier version of the app, named the team or the branch. */
  private nameTheNameless(): void {
    for (const scope of ['team', 'branch'] as const) {
      const now = TeamAndBranch.of(this.visit).conversation(scope);
      const text = now.name && this.read({ scope });
      if (!text) continue;
      this.write({ scope }, '');
      this.write(now, [text, this.read(now)].filter(Boolean).join('\n'));
    }
  }

  private all(): Map<string, Draft> {
    const drafts = new Map([...readDrafts(storedJson(keyFor(this.visit.scopeId))), ...this.unsaved]);
    const fresh = [...drafts]
      .filter(([, { text, at }]) => text.trim() && ago(at) <= keptFor)
      .sort(([, one], [, other]) => one.at.getTime() - other.at.getTime());
    return new Map(fresh.slice(-mostDrafts));
  }
}

function readDrafts(stored: unknown): [string, Draft][] {
  return Object.entries(readObject(stored) ?? {}).flatMap<[string, Draft]>(([name, value]) => {
    const json = readObject(value) ?? {};
    const text = readText(json.text);
    const at = optionalDateTime(json, 'at');
    return text && at ? [[name, { text, at, reply: readReply(json.reply) }]] : [];
  });
}

function readReply(stored: unknown): DraftReply | null {
  const json = readObject(stored) ?? {};
  const id = readInt(json.id);
  return id ? { id, quote: readText(json.quote) ?? '' } : null;
}

function localIsoTime(at: Date): string {
  return new Date(at.getTime() - at.getTimezoneOffset() * 60_000).toISOString().slice(0, -1);
}
