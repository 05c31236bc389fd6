import { expect, it, onTestFinished, vi } from 'vitest';
import { wakes } from '../../../server/wake/verbs.fixture.ts';
import { LiveStateService } from '../../channel/live/LiveStateService.ts';
import { noSocketRepository } from '../../channel/noSocketRepository.fixture.ts';
import { SocketRepository } from '../../channel/SocketRepository.ts';
import { SessionEvents } from '../../channel/session/SessionEvents.ts';
import { getIt } from '../../services.ts';
import { alertsInTest } from '../AlertsInTest.fixture.ts';
import { AlertCentre } from '../centre/AlertCentre.ts';
import { Reachability } from './Reachability.ts';

it('makes up for what came during a break, though the app stayed in front', async () => {
  const { server } = await alertsInTest();
  const line = new LiveStateService();
  getIt.lazySingleton(LiveStateService, () => line);
  getIt.lazySingleton(SocketRepository, () => ({ ...noSocketRepository, ...new SessionEvents() }));
  const raised: string[] = [];
  vi.spyOn(AlertCentre.instance, 'raise').mockImplementation(async ({ title }) => void raised.push(title));
  const running = Reachability.start();
  onTestFinished(() => running.unsubscribe());
  await Reachability.refresh();

  wakes(server, 'jonas', { kind: 'sos', title: 'Mei needs help', body: 'On the ridge' });
  server.disturb('/wake/pending', { drop: true });
  await Reachability.refresh();
  expect(raised).toEqual([]);
  line.refillNeeded('connection-returned');
  await vi.waitFor(() => expect(raised).toEqual(['Mei needs help']));
});
