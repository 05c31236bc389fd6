/*
 * Ties calls to the stages of an account's visit: what starts with it, what is taken up on coming
 * back, and what ends when it makes way or is forgotten. The stages share the single `OngoingCall`
 * and `OneVoicePath`.
 */
import { handedToTheAccount } from '../account/session/handedToTheAccount.ts';
import type { SubjectStart } from '../account/visit/SubjectStart.ts';
import { callServiceChannel } from '../host/channels/callServiceChannel.ts';
import { ThePhoneIsLocked } from '../host/ThePhoneIsLocked.ts';
import { CallWatchService } from './CallWatchService.ts';
import { endTheCallsCutOff } from './endTheCallsCutOff.ts';
import { Doing } from './interruptions/Doing.ts';
import { forgetInvitations } from './invites/forgetInvitations.ts';
import { TheFirstFrameOverTheKeyguard } from './locked/TheFirstFrameOverTheKeyguard.ts';
import { CallNotifications } from './notices/CallNotifications.ts';
import { OneVoicePath } from './OneVoicePath.ts';
import { OngoingCall } from './OngoingCall.ts';

const onTheAir: readonly Doing[] = ['sos', 'voiceForHelp', 'speaking', 'ringing', 'inCall'];

export const calls: SubjectStart = {
  register() {
    // Worked out anew at each question: one doing out of `onTheAir` is enough, so ringing alone
    // counts.
    handedToTheAccount.fill({ isOnTheAir: async () => Doing.now().some((one) => onTheAir.includes(one)) });
  },

  atStart: {
    ongoingCall: () => OngoingCall.instance.startListening(),
    // Added to `running`, so that it ends together with that subscription.
    phoneLock: ({ running }) => running.add(ThePhoneIsLocked.instance.start()),
    firstFrameOverTheKeyguard: ({ running }) => running.add(TheFirstFrameOverTheKeyguard.start()),
  },

  accountCame: { callsCutOff: endTheCallsCutOff },

  // A call's notice may have been pressed while nothing here listened for it.
  cameBack: { missedPress: () => CallNotifications.instance.takeUpAnyPressThatDidNotLand() },

  // The other side would sit in a call with nobody.
  makingWay: {
    ongoingCall() {
      OneVoicePath.instance.forgetTheChannelLeft();
      return OngoingCall.instance.hangUp();
    },
  },

  async forget({ wasInForce, why }, store) {
    if (!wasInForce) return;
    // After a switch, the service, the notice and the ring are left alone. The steps below run
    // either way.
    if (why !== 'switched') {
      await CallWatchService.stop();
      // What the phone shows of a call, and its ring, outlast the page.
      await Promise.all([callServiceChannel.stopCall(), CallNotifications.instance.takeDownAnyRing(store)]);
    }
    OneVoicePath.instance.forgetTheChannelLeft();
    // Without a flow there is no step to take, and the invitations are forgotten all the same.
    await OngoingCall.instance.flow?.step('end');
    await forgetInvitations(store);
  },
};
