/*
 * Creates one `SocketService` and disposes of it, to see that it follows the shared restriction
 * state only while it lives.
 */
import { NEVER } from 'rxjs';
import { expect, it, vi } from 'vitest';
import { ActiveRestrictionStore } from '../account/rights/ActiveRestriction.ts';
import { memoryPrefs } from '../storage/memoryBackends.fixture.ts';
import { SocketService } from './SocketService.ts';
import { noSessionHooks } from './session/noSessionHooks.fixture.ts';

it('is held by nothing that lasts once it is over: each call has one of its own', async () => {
  vi.spyOn(console, 'debug').mockReturnValue();
  const { current } = ActiveRestrictionStore.instance;
  const service = new SocketService(await memoryPrefs(), { hooks: noSessionHooks, connectivity: NEVER });
  // `observed` is true while at least one subscriber is left, so false after `dispose` means that
  // the session dropped its own.
  expect(current.observed).toBe(true);
  service.dispose();
  expect(current.observed).toBe(false);
});
