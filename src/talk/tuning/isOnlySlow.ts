import { LastAnswers } from '../../account/requests/LastAnswers.ts';
import { AccountVisit } from '../../account/visit/AccountVisit.ts';
import type { SocketBloc } from '../../channel/bloc/SocketBloc.ts';
import { ago } from '../../host/ago.ts';

/** On a line that works, something is answered every few seconds. */
const longestSilence = 6_000;

/** A server that answers all else takes long to let somebody onto a channel: a second try would wait as long. */
export function isOnlySlow({ state }: Pick<SocketBloc, 'state'>): boolean {
  const { cameAt } = LastAnswers.of(AccountVisit.current.value);
  return state.value.kind === 'SocketConnecting' && ago(cameAt) < longestSilence;
}
