import { BehaviorSubject } from 'rxjs';
import { expect, it } from 'vitest';
import '../ui/texts/homeTexts.ts';
import { SocketBloc } from '../channel/bloc/SocketBloc.ts';
import { OwnSos } from '../channel/sos/OwnSos.ts';
import { getIt } from '../services.ts';
import { allModals } from '../ui/layout/modals.ts';
import { channelQuestions } from './channelQuestions.tsx';

it('keeps nobody who calls for help off the channel that they were about to join', async () => {
  const ownSos = new BehaviorSubject<OwnSos>(OwnSos.none);
  getIt.lazySingleton(SocketBloc, () => ({ ownSos }) as never);
  const mayJoin = channelQuestions.endTheCall('Harbour');
  ownSos.next({ kind: 'counting' });
  expect(allModals.value).toHaveLength(1);
  ownSos.next({ kind: 'sending' });
  expect(allModals.value).toHaveLength(0);
  expect(await mayJoin).toBe(true);
  // Whoever sends it again in a call is asked.
  void channelQuestions.endTheCall('Harbour');
  ownSos.next({ kind: 'waiting' });
  expect(allModals.value).toHaveLength(1);
});
