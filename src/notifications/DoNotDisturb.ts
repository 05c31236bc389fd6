import { BehaviorSubject } from 'rxjs';
import { doNotDisturbChannel } from '../host/channels/doNotDisturbChannel.ts';
import { DoNotDisturbView } from './DoNotDisturbView.ts';
import { noticeChannels } from './noticeChannels.ts';

const channel = noticeChannels.emergencyAlerts.id;

export const DoNotDisturb = {
  /** Null until the phone has answered once. */
  last: new BehaviorSubject<DoNotDisturbView | null>(null),

  /** Without an answer, the filter is unknown. */
  async read(): Promise<DoNotDisturbView> {
    const answer = await doNotDisturbChannel.state(channel);
    const view = DoNotDisturbView.fromAndroid(answer);
    if (answer !== undefined) DoNotDisturb.last.next(view);
    return view;
  },

  /** Each answers whether those settings were opened. */
  openDoNotDisturbSettings: (): Promise<boolean> => doNotDisturbChannel.openDoNotDisturb(),
  openTheChannel: (): Promise<boolean> => doNotDisturbChannel.openChannel(channel),
};
