/*
 * Checks how the maker and model that a phone reports become one name, trimmed and without saying
 * the maker twice.
 */
import { expect, it } from 'vitest';
import { androidDeviceName } from './ReadableDeviceName.ts';

it.each([
  [{ manufacturer: 'acme', model: 'ACME Rover', release: '14' }, 'ACME Rover · Android 14'],
  [{ manufacturer: ' acme ', model: ' Rover 7 ', release: '14' }, 'Acme Rover 7 · Android 14'],
  [null, 'Android phone'],
])('names a device %j the way people do', (info, name) => {
  expect(androidDeviceName(info)).toBe(name);
});
