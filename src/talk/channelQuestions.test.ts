/*
 * Checks that an open question about ending a call goes away by itself once an SOS is sent or the
 * call is over, and that the person may then join. `ownSos` and `ActiveCallGuard` drive the
 * changes, and `allModals` tells whether the question is still up. The cases share these streams,
 * so `ownSos` and the modals are reset before each one.
 */
import { BehaviorSubject } from 'rxjs';
import { beforeEach, expect, it } from 'vitest';
import '../ui/texts/homeTexts.ts';
import { ActiveCallGuard } from '../calls/ActiveCallGuard.ts';
import { SocketBloc } from '../channel/bloc/SocketBloc.ts';
import { OwnSos } from '../channel/sos/OwnSos.ts';
import { getIt } from '../services.ts';
import { allModals } from '../ui/layout/modals.ts';
import { channelQuestions } from './channelQuestions.tsx';

const ownSos = new BehaviorSubject<OwnSos>(OwnSos.none);
getIt.lazySingleton(SocketBloc, () => ({ ownSos }) as never);
beforeEach(() => {
  ownSos.next(OwnSos.none);
  allModals.next([]);
});

it('keeps nobody who calls for help off the channel that they were about to join', async () => {
  const mayJoin = channelQuestions.endTheCall('Harbour');
  ownSos.next({ kind: 'counting' });
  expect(allModals.value).toHaveLength(1);
  ownSos.next({ kind: 'sending' });
  expect(allModals.value).toHaveLength(0);
  expect(await mayJoin).toBe(true);
  // Whoever sends it again in a call is asked.
  void channelQuestions.endTheCall('Harbour');
  // `ownSos` stood at `sending` already when this question opened. A send that began earlier
  // doesn't answer it, and neither does the step to `waiting`.
  ownSos.next({ kind: 'waiting' });
  expect(allModals.value).toHaveLength(1);
});

it('no longer asks whether a call may end once it is over, and lets them join', async () => {
  const { instance } = ActiveCallGuard;
  instance.ringing('1');
  const mayJoin = channelQuestions.endTheCall('Harbour');
  instance.connected('1');
  expect(allModals.value).toHaveLength(1);
  instance.ended('1');
  expect([allModals.value.length, await mayJoin]).toEqual([0, true]);
});
