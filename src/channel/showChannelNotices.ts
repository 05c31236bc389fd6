import type { Subscription } from 'rxjs';
import { AppNotifications } from '../ui/toasts/AppNotifications.ts';
import type { SocketBloc } from './bloc/SocketBloc.ts';
import type { SocketRepository } from './SocketRepository.ts';

/** Tells the person what the channel's session wants them to know: of a bad connection, and of what it refused them. */
export function showChannelNotices(
  session: Pick<SocketRepository, 'guardrailNotice'>,
  { channelLink: link, ownSos }: Pick<SocketBloc, 'channelLink' | 'ownSos'>,
): Subscription {
  return session.guardrailNotice.subscribe(({ text, quality, aboutConnection }) => {
    // The page of their SOS says so.
    if (ownSos.value.kind === 'notSent' && ownSos.value.why === text) return;
    if (quality === 'lowConnectivity') {
      // Else the screen says so already.
      if (link.value !== 'reconnecting') {
        // A refusal has a card of its own: on that of the connection it would only count as one more.
        const dedupeKey = aboutConnection ? 'connection-quality' : undefined;
        AppNotifications.instance.warning(text, { dedupeKey, whenLocked: true, waitsForThem: false });
      }
    } else if (quality === 'online' && link.value === 'onTheChannel') {
      // On the way to a channel, the screen that leads there tells what went wrong.
      AppNotifications.instance.warning(text, { whenLocked: true, waitsForThem: false });
    }
  });
}
