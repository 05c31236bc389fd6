import { perVisit } from '../../account/visit/perVisit.ts';
import { ago } from '../../host/ago.ts';

const lately = 5 * 60_000;

/** Whom the person has said no to: somebody who calls, or asks them onto a channel. */
export class TurnedDown {
  static readonly of = perVisit(() => new TurnedDown());

  private answers: readonly { readonly name: string; readonly at: number }[] = [];

  note(name: string): void {
    this.answers = [...this.answers.filter(({ at }) => ago(at) < lately), { name, at: Date.now() }];
  }

  /** Whoever asks a third time is shown by a card: no page of theirs may keep the person from talking for ever. */
  isAskingOnAndOn(name: string): boolean {
    return this.answers.filter((one) => one.name === name && ago(one.at) < lately).length > 1;
  }
}
