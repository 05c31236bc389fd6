/*
 * Replaces the channel's current method with a spy and checks what DeviceProxy makes of each
 * answer, so that no real device settings are read.
 */
import { afterEach, expect, it, vi } from 'vitest';
import { deviceProxyChannel, type SystemProxy } from '../host/channels/deviceProxyChannel.ts';
import { DeviceProxy } from './DeviceProxy.ts';

afterEach(() => vi.restoreAllMocks());

const proxy = (host: string | null, port: number | null): SystemProxy => ({ host, port, exclusions: [] });

// A port of 0 or a blank host counts as no proxy. Undefined must stay apart from null, because it
// means that nothing could be learnt.
it.each([
  [proxy(' proxy.example ', 3128), 'proxy.example:3128'],
  [proxy('proxy.example', 0), null],
  [proxy(' ', 3128), null],
  [null, null],
  [undefined, undefined],
])('DeviceProxy names %j as %s', async (answer, name) => {
  vi.spyOn(deviceProxyChannel, 'current').mockResolvedValue(answer);
  expect(await DeviceProxy.describe()).toBe(name);
});
