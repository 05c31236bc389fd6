import { Subject } from 'rxjs';
import { CustomerAccountScope } from '../account/CustomerAccountScope.ts';
import type { AccountVisit } from '../account/visit/AccountVisit.ts';
import { perVisit } from '../account/visit/perVisit.ts';
import { readObject, readText } from '../host/readers.ts';
import { type ConversationId, keyOf } from '../messages/ConversationId.ts';
import { optionalDateTime } from '../network/contractReaders.ts';
import { prefs } from '../storage/SharedPrefsStorageService.ts';
import { storedJson } from './storedJson.ts';

interface Draft {
  readonly text: string;
  readonly at: Date;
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
  private readonly visit: AccountVisit;
  /** Laid over what is stored, until they are stored themselves. A blank one removes. */
  private readonly unsaved = new Map<string, Draft>();
  private timer: ReturnType<typeof setTimeout> | undefined;

  private constructor(visit: AccountVisit) {
    this.visit = visit;
    visit.add(() => this.saveNow());
  }

  /** Empty when there is none. */
  read(conversation: ConversationId): string {
    return this.all().get(keyOf(conversation))?.text ?? '';
  }

  write(conversation: ConversationId, text: string): void {
    if (this.visit.isOver || (!text.trim() && !this.read(conversation))) return;
    this.unsaved.set(keyOf(conversation), { text, at: new Date() });
    clearTimeout(this.timer);
    this.timer = setTimeout(() => this.saveNow(), savedAfter);
  }

  saveNow(): void {
    clearTimeout(this.timer);
    if (this.unsaved.size === 0) return;
    const drafts = [...this.all()].map(([name, { text, at }]) => [name, { text, at: localIsoTime(at) }]);
    const saved = [...this.unsaved];
    const key = keyFor(this.visit.scopeId);
    const isStored =
      drafts.length > 0
        ? prefs().setStringValue(key, JSON.stringify(Object.fromEntries(drafts)))
        : prefs().removeKey(key);
    isStored.then(
      () => {
        for (const [name, draft] of saved) if (this.unsaved.get(name) === draft) this.unsaved.delete(name);
      },
      () => drafts.length > 0 && this.notStored.next(),
    );
  }

  private all(): Map<string, Draft> {
    const drafts = new Map([...readDrafts(storedJson(keyFor(this.visit.scopeId))), ...this.unsaved]);
    const fresh = [...drafts]
      .filter(([, { text, at }]) => text.trim() && Date.now() - at.getTime() <= keptFor)
      .sort(([, one], [, other]) => one.at.getTime() - other.at.getTime());
    return new Map(fresh.slice(-mostDrafts));
  }
}

function readDrafts(stored: unknown): [string, Draft][] {
  return Object.entries(readObject(stored) ?? {}).flatMap<[string, Draft]>(([name, value]) => {
    const json = readObject(value) ?? {};
    const text = readText(json.text);
    const at = optionalDateTime(json, 'at');
    return text && at ? [[name, { text, at }]] : [];
  });
}

function localIsoTime(at: Date): string {
  return new Date(at.getTime() - at.getTimezoneOffset() * 60_000).toISOString().slice(0, -1);
}
