import { perVisit } from '../../account/visit/perVisit.ts';
import { ago } from '../../host/ago.ts';

const lately = 5 * 60_000;

/** Their id. Anybody may go by another's name, so that counts only where the server gives no id. */
export type Who = number | string;

/** Whom the person has said no to: somebody who calls, or asks them onto a channel. */
export class TurnedDown {
  static readonly of = perVisit(() => new TurnedDown());

  private answers: readonly { readonly who: Who; readonly at: number }[] = [];

  note(who: Who): void {
    this.answers = [...this.answers.filter(({ at }) => ago(at) < lately), { who, at: Date.now() }];
  }

  /** Whoever asks a third time is shown by a card: no page of theirs may keep the person from talking for ever. */
  isAskingOnAndOn(who: Who): boolean {
    return this.answers.filter((one) => one.who === who && ago(one.at) < lately).length > 1;
  }
}
