import { useSyncExternalStore } from 'react';
import { SocketBloc } from '../channel/bloc/SocketBloc.ts';
import { getIt } from '../services.ts';
import { follow } from '../ui/useValue.ts';
import { whatLeavingEnds } from './whatLeavingEnds.ts';

interface Leaving {
  channel: string;
  /** What is asked where nobody there calls for help. */
  usually: string;
}

/** In a question that may stand for a while: an SOS can begin or end meanwhile, and people come and go. */
export function WhatLeavingEndsNow({ channel, usually }: Leaving) {
  return useSyncExternalStore(followTheChannel, () => whatLeavingEnds(channel, usually));
}

const followTheChannel = (changed: () => void) => follow(getIt.get(SocketBloc).changes, changed);
