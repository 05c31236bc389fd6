import type { SharedPrefsStorageService } from '../storage/SharedPrefsStorageService.ts';
import type { PlainKey } from '../storage/StoredKey.ts';
import type { SpeechItem } from './SpeechItem.ts';

const mostMarks = 40;

/** What has been read aloud to one account, so that no other page and no later start reads it again. */
export class SaidMarks {
  private readonly store: SharedPrefsStorageService;
  private readonly account: string;

  constructor(store: SharedPrefsStorageService, account: string) {
    this.store = store;
    this.account = account;
  }

  alreadySaid(mark: string): boolean {
    return this.marks.includes(storedForm(mark));
  }

  /** The id of the last message that was read in a conversation. */
  readUpTo(markKey: PlainKey): number {
    return this.store.getIntValue(this.own(markKey));
  }

  async noteSaidOnce(mark: string): Promise<void> {
    if (this.alreadySaid(mark)) return;
    const marks = [...this.marks, storedForm(mark)].slice(-mostMarks);
    await this.store.setStringValue(this.own('tts_said_recently'), marks.join(','));
  }

  async writeDownThatItWasSaid({ markKey, markId, saidMarks }: SpeechItem): Promise<void> {
    const isFurther = markKey !== '' && this.readUpTo(markKey) < markId;
    await Promise.all([
      isFurther && this.store.setIntValue(this.own(markKey), markId),
      ...saidMarks.map((mark) => this.noteSaidOnce(mark)),
    ]);
  }

  private get marks(): string[] {
    return (this.store.getStringValue(this.own('tts_said_recently')) ?? '').split(',').filter(Boolean);
  }

  private own(key: PlainKey): PlainKey {
    return `${key}::${this.account}`;
  }
}

/** A comma would cut the mark in two, and it would never be found again. */
const storedForm = (mark: string) => mark.replaceAll(',', '%2C');
