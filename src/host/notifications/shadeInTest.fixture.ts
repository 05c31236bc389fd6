/*
 * Replaces the calls of `LocalNotifications` with ones that work on a map in memory, which the
 * test gets back to look into. `presses` stays as it is.
 */
import { vi } from 'vitest';
import type { LocalNotification } from './LocalNotification.ts';
import { LocalNotifications } from './LocalNotifications.ts';
import { ShadeOfAPhone } from './ShadeOfAPhone.fixture.ts';

/** For tests: the notifications that stand on the device, by their ids. */
export function shadeInTest(): Map<number, LocalNotification> {
  const shade = new ShadeOfAPhone();
  vi.spyOn(LocalNotifications, 'makeChannel').mockResolvedValue(true);
  vi.spyOn(LocalNotifications, 'deleteChannel').mockResolvedValue();
  vi.spyOn(LocalNotifications, 'cancel').mockImplementation(async (id) => void shade.delete(id));
  // True even when a full shade drops it, since `set` returns the map either way: only the map
  // tells.
  vi.spyOn(LocalNotifications, 'show').mockImplementation(async (one) => !!shade.set(one.id, one));
  vi.spyOn(LocalNotifications, 'showing').mockImplementation(async () =>
    [...shade.values()].map(({ id, channel, payload = '' }) => ({ id, channelId: channel.id, payload })),
  );
  return shade;
}
