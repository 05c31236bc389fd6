import type { SocketState } from './SocketBloc.ts';

/** How the person stands with a channel, as the home screen shows it at all times. */
export type ChannelLink = 'notOnAChannel' | 'connecting' | 'onTheChannel' | 'reconnecting';

export function nextChannelLink(link: ChannelLink, state: SocketState): ChannelLink {
  switch (state.kind) {
    case 'SocketConnecting':
    case 'SocketJoining':
      return 'connecting';
    case 'SocketJoinedRoom':
      if (state.joined) return 'onTheChannel';
      return link === 'reconnecting' ? link : 'connecting';
    case 'SocketReconnecting':
      return link === 'notOnAChannel' ? link : 'reconnecting';
    case 'SocketInitial':
    case 'SocketError':
    case 'LeaveState':
      return 'notOnAChannel';
  }
}
