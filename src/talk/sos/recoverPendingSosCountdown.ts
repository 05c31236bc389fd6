import type { Shell } from '../../account/visit/Shell.ts';
import { SosCountdownState, SosCountdownStore } from '../../channel/sos/SosCountdownStore.ts';
import { SosFromTheHeadset } from '../../channel/sos/SosFromTheHeadset.ts';
import { goTo } from '../../navigation/goTo.ts';

/** A call for help that somebody began is not lost with the page: its countdown goes on, or it goes out now. */
export function recoverPendingSosCountdown({ store }: Pick<Shell, 'store'>): void {
  if (SosFromTheHeadset.instance.willSend) return;
  const countdown = SosCountdownStore.readActive(store);
  if (countdown) void goTo(SosCountdownState.isExpired(countdown) ? '/sos_speak' : '/sos');
}
