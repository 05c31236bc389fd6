import { LastAnswers } from '../../account/requests/LastAnswers.ts';
import { AccountVisit } from '../../account/visit/AccountVisit.ts';
import type { SocketBloc } from '../../channel/bloc/SocketBloc.ts';

/** A server that answers all else takes long to let somebody onto a channel: a second try would wait as long. */
export function isOnlySlow({ state }: Pick<SocketBloc, 'state'>): boolean {
  return state.value.kind === 'SocketConnecting' && !LastAnswers.of(AccountVisit.current.value).areLate;
}
