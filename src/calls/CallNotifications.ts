import { BehaviorSubject } from 'rxjs';

export interface CallNoticePress {
  readonly action: 'answer' | 'decline' | 'open';
  readonly callId: string;
}

/** The device's notices of calls. Not there yet: none is shown, so none is pressed. */
export const CallNotifications = {
  instance: {
    /** For the home screen to act on. */
    pressed: new BehaviorSubject<CallNoticePress | null>(null),

    /** The press that opened the app, or that was made while it was away. */
    async pressedWhileAway(): Promise<CallNoticePress | null> {
      return null;
    },
  },
};
