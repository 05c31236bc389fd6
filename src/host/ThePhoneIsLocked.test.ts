import { NEVER } from 'rxjs';
import { expect, it, vi } from 'vitest';
import { keyguardChannel } from './channels/keyguardChannel.ts';
import { ThePhoneIsLocked } from './ThePhoneIsLocked.ts';

// Outside the host `start` counts the question as answered as soon as it subscribes, so `locked`
// may keep its first false.
it('is surely open in a browser, where two taps answer a call', async () => {
  const watching = ThePhoneIsLocked.instance.start();
  await Promise.resolve();
  expect(ThePhoneIsLocked.instance.isSurelyOpen).toBe(true);
  watching.unsubscribe();
});

it('is known to be locked also when the phone was late to say so', async () => {
  const { locked } = keyguardChannel;
  // With a silent stream only the repeated question can tell. `start` reads both members when
  // called, so they are replaced before it.
  keyguardChannel.locked = NEVER;
  // The null is passed over and `repeat` asks again; the second answer, true, ends the asking.
  vi.spyOn(keyguardChannel, 'isLocked').mockResolvedValueOnce(null).mockResolvedValue(true);
  const watching = ThePhoneIsLocked.instance.start();
  await vi.waitFor(() => expect(ThePhoneIsLocked.instance.locked.value).toBe(true));
  watching.unsubscribe();
  keyguardChannel.locked = locked;
});
