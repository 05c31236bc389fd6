import type { SubjectStart } from '../account/visit/SubjectStart.ts';
import { notBuiltYet } from '../notBuiltYet.ts';
import { ActiveCallGuard } from './ActiveCallGuard.ts';
import { CallNotifications } from './notices/CallNotifications.ts';
import { OneVoicePath, offerChannelBack } from './OneVoicePath.ts';
import { OngoingCall } from './OngoingCall.ts';

export const calls: SubjectStart = {
  atStart: {
    ongoingCall: () => OngoingCall.instance.startListening(),
    phoneLock: () => notBuiltYet('calls'),
    firstFrameOverTheKeyguard: () => notBuiltYet('calls'),
  },

  // A call's notice may have been pressed while nobody here could hear it.
  cameBack: { missedPress: () => CallNotifications.instance.takeUpAnyPressThatDidNotLand() },

  signingOut: {
    ongoingCall() {
      OneVoicePath.instance.forgetTheChannelLeft();
      return OngoingCall.instance.hangUp();
    },
  },

  async forget({ wasInForce }) {
    if (!wasInForce) return;
    OneVoicePath.instance.forgetTheChannelLeft();
    offerChannelBack.next(null);
    ActiveCallGuard.instance.reset();
    await OngoingCall.instance.ended(OngoingCall.instance.callId ?? '');
  },
};
