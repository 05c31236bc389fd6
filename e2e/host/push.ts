import { randomUUID } from 'node:crypto';
import { type Push, pushService } from '../../server/wake/pushService.ts';
import type { HostWire } from './HostWire.ts';

const name = 'corvane/push';

/** The phone's end of the push service. `whenNotTaken` gets the pushes that the app does not take. */
export function push(wire: HostWire, whenNotTaken: (data: Push) => unknown) {
  const phone = {
    token: null as string | null,

    async arrives(data: Push): Promise<void> {
      if ((await wire.callTheApp(name, 'arrived', data)) !== true) await whenNotTaken(data);
    },

    /** The service gives the phone another token, and the old one reaches it no more. */
    async changeToken(): Promise<void> {
      deleteToken();
      await wire.callTheApp(name, 'newToken', { token: token() });
    },
  };

  function token(): string {
    phone.token ??= `push-${randomUUID()}`;
    pushService.set(phone.token, phone.arrives);
    return phone.token;
  }

  function deleteToken(): void {
    pushService.delete(phone.token ?? '');
    phone.token = null;
  }

  wire.answer(name, { token, deleteToken });
  return phone;
}
