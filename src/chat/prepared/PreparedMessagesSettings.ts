import { BehaviorSubject } from 'rxjs';
import { prefs } from '../../storage/SharedPrefsStorageService.ts';
import type { PlainKey } from '../../storage/StoredKey.ts';

export interface PreparedMessagesChoices {
  /** Whether the bar is shown at all. */
  readonly on: boolean;
  readonly inPrivate: boolean;
  /** In every conversation that is not private. */
  readonly inGroups: boolean;
  /** Whether the person's own texts join the operator's. */
  readonly mineToo: boolean;
}

type Choice = keyof PreparedMessagesChoices;

const keys: Record<Choice, PlainKey> = {
  on: 'prepared_messages_on',
  inPrivate: 'prepared_messages_private',
  inGroups: 'prepared_messages_groups',
  mineToo: 'prepared_messages_mine_too',
};

/** Where prepared messages are offered, and which. The switches belong to the device. */
export class PreparedMessagesSettings {
  static readonly instance = new PreparedMessagesSettings();

  readonly choices = new BehaviorSubject(choicesBy(() => true));

  load(): void {
    this.choices.next(choicesBy((choice) => prefs().getBoolValue(keys[choice], true)));
  }

  set(choice: Choice, value: boolean): Promise<void> {
    this.choices.next({ ...this.choices.value, [choice]: value });
    return prefs().setBoolValue(keys[choice], value);
  }
}

function choicesBy(read: (choice: Choice) => boolean): PreparedMessagesChoices {
  return {
    on: read('on'),
    inPrivate: read('inPrivate'),
    inGroups: read('inGroups'),
    mineToo: read('mineToo'),
  };
}
