import type { SocketBloc } from '../../channel/bloc/SocketBloc.ts';
import { ServerClock } from '../../network/ServerClock.ts';

/** On a line that works, something is answered every few seconds. */
const longestSilence = 6_000;

/** A server that answers all else takes long to let somebody onto a channel: a second try would wait as long. */
export const isOnlySlow = ({ state }: Pick<SocketBloc, 'state'>): boolean =>
  state.value.kind === 'SocketConnecting' && ServerClock.silentFor() < longestSilence;
