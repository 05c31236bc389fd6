import { traceOnDevice } from '../../host/traceOnDevice.ts';
import { parseInteger } from '../../network/contractReaders.ts';
import type { SharedPrefsStorageService } from '../../storage/SharedPrefsStorageService.ts';
import type { ChannelInvitesService } from './ChannelInvitesService.ts';

/** A press that no page has acted on yet: the action, the invitation and the channel, with `|` between them. */
export const pendingActionKey = 'channel_invite_pending_action';
/** The invitation that was answered last on a notification, also once the server knows. */
export const answeredLastKey = 'channel_invite_answered_last';

/** A press on an invitation's notification. */
export interface InvitePress {
  /** `invite-join` or `invite-decline`; anything else asks to see the invitation. */
  readonly action: string;
  readonly invitationId: number;
  readonly channelId: string;
}

export const InvitePress = {
  waiting(store: SharedPrefsStorageService): InvitePress | null {
    const [action = '', id = '', channelId = ''] = (store.getStringValue(pendingActionKey) ?? '').split('|');
    const invitationId = parseInteger(id) ?? 0;
    return invitationId > 0 ? { action, invitationId, channelId } : null;
  },

  isAnAnswer: ({ action }: Pick<InvitePress, 'action'>): boolean =>
    action === 'invite-join' || action === 'invite-decline',

  /** Needs no screen. Unless the server has taken it, the press stays written down. */
  async decline(
    press: InvitePress,
    service: ChannelInvitesService,
    store: SharedPrefsStorageService,
  ): Promise<void> {
    const invite = await service.decline(press.invitationId);
    const isKnown = typeof invite === 'object';
    traceOnDevice('CorvaneRing', `the server was told: ${isKnown ? invite.status : invite}`);
    if (isKnown) await InvitePress.isHeard(press, store);
  },

  /** The server has taken it. They may have pressed otherwise meanwhile. */
  async isHeard(press: Omit<InvitePress, 'channelId'>, store: SharedPrefsStorageService): Promise<void> {
    const latest = InvitePress.waiting(store);
    if (latest?.invitationId === press.invitationId && latest.action === press.action) {
      await store.setStringValue(pendingActionKey, '');
    }
  },
};
