import type { HostWire } from './HostWire.ts';

/** Links that a person taps in other apps, and that Android gives to this one. */
export function links(wire: HostWire) {
  const phone = {
    /** The one that started the app. */
    initial: null as string | null,
    open: wire.events('corvane/app_links'),
  };
  wire.answer('corvane/app_links', {
    openInAnotherApp: () => true,
    consumeInitialLink() {
      const link = phone.initial;
      phone.initial = null;
      return link;
    },
  });
  return phone;
}
