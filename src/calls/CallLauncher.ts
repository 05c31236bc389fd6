import { AccountVisit } from '../account/visit/AccountVisit.ts';
import type { ChatScope } from '../messages/ChatScope.ts';
import { DirectoryNames } from '../messages/DirectoryNames.ts';
import { ringsAtMost } from '../ui/sounds/ringsAtMost.ts';
import { t } from '../ui/texts/PttLocalizations.ts';
import type { TextKey } from '../ui/texts/TextKey.ts';
import { AppNotifications } from '../ui/toasts/AppNotifications.ts';
import { sayWhileItIsSlow } from '../ui/toasts/sayWhileItIsSlow.ts';
import { ActiveCallGuard } from './ActiveCallGuard.ts';
import { CallFlow } from './CallFlow.ts';
import { type CallStart, CustomerCallService, nobodyKnows } from './CustomerCallService.ts';
import { endTheLostCall, type WhomItRings } from './endTheLostCall.ts';
import { noCallsOnAChannel } from './noCallsOnAChannel.ts';
import { IncomingCallWatch } from './notices/IncomingCallWatch.ts';
import { OneVoicePath } from './OneVoicePath.ts';
import { OngoingCall } from './OngoingCall.ts';
import { CallPage } from './screen/CallPage.tsx';
import { callQuestions } from './screen/callQuestions.tsx';

const toasts = AppNotifications.instance;
/** A slow server takes its time, and no page shows the call yet. */
let isPlacing = false;

const refusals = new Map<string | null, TextKey>([
  ['customer_call_placing_off', 'call.refused.off'],
  ['customer_call_callee_unavailable', 'call.refused.unavailable'],
  ['customer_call_bad_callee', 'call.refused.badCallee'],
  // A call on this device would have refused it before the server.
  ['customer_call_already_active', 'call.refused.busyElsewhere'],
  ['customer_call_not_while_on_channel', 'call.refused.onAChannel'],
  ['customer_group_call_off', 'call.refused.groupsOff'],
  ['customer_group_call_needs_two', 'call.refused.needsTwo'],
  ['customer_call_scope_unknown', 'call.refused.conversation'],
  ['customer_group_call_no_reachable', 'call.refused.nobody'],
  ['not_signed_in', 'call.refused.signedOut'],
  [nobodyKnows, 'call.place.nobodyKnows'],
]);

interface Launch {
  confirm?(): Promise<boolean> | boolean;
  start(calls: CustomerCallService): Promise<CallStart>;
  readonly whom: WhomItRings;
  /** For a refusal without words of its own. */
  readonly failure: TextKey;
}

/** How every screen places a call. Each way ends when the call's page has closed, or at the first refusal. */
export const CallLauncher = {
  confirmAndCall: (name: string, userId: number): Promise<void> =>
    launch({
      confirm: () =>
        callQuestions.place(
          DirectoryNames.instance.nameOr(name, userId),
          noCallsOnAChannel(AccountVisit.current.value).has(userId),
        ),
      start: (calls) => calls.start(userId),
      whom: [userId],
      failure: 'call.place.failed',
    }),

  confirmAndStartGroup: (userIds: readonly number[]): Promise<void> =>
    launch({
      confirm() {
        if (userIds.length >= 2) return callQuestions.startGroup(userIds.length);
        toasts.warning(t('call.refused.needsTwo'));
        return false;
      },
      start: (calls) => calls.startGroup(userIds),
      whom: userIds,
      failure: 'call.start.failed',
    }),

  /** The conversation's page has asked its own question. */
  startForConversation: (groupId: number | null, scope: ChatScope): Promise<void> =>
    launch({
      start: (calls) => calls.startConversationGroup(groupId, scope),
      whom: null,
      failure: 'call.start.failed',
    }),
};

async function launch({ confirm, start, whom, failure }: Launch): Promise<void> {
  const visit = AccountVisit.current.value;
  const voice = OneVoicePath.instance;
  if (!visit || (await isOnAnother())) return;
  if (confirm && !(await confirm())) return;
  if (voice.isOnAChannel && !(await callQuestions.leaveToCall(voice.channelName))) return;
  // A call may have come in while the person thought about it.
  if ((await isOnAnother()) || visit.isOver) return;

  const calls = new CustomerCallService({ visit });
  const pressedAt = Date.now();
  const { call, error } = await placing(async () => {
    await voice.takeTheVoiceForACall({ placed: true });
    return start(calls);
  });
  if (visit.isOver) return;
  if (call) return CallPage.open(CallFlow.begin(call, { incoming: false })).closed;
  if (error === nobodyKnows) void endTheLostCall(calls, visit, { whom, pressedAt });
  const guard = ActiveCallGuard.instance;
  if (error === 'customer_call_already_active') await IncomingCallWatch.of(visit).look(visit);
  // Two may call each other in the same moment. The one who is refused has a ring to answer.
  const isRung = error === 'customer_call_already_active' && guard.shouldOfferAnswer;
  if (!isRung) toasts.error(t(refusals.get(error) ?? failure));
  if (guard.canStartCall) voice.theCallEnded();
}

/** One that is up comes back to the front: its page may have been left. */
async function isOnAnother(): Promise<boolean> {
  if (isPlacing) {
    toasts.info(t('call.status.calling'), { duration: ringsAtMost });
    return true;
  }
  if (!(await OngoingCall.instance.keepsOutAnother())) return false;
  if (OngoingCall.instance.callId === null) toasts.warning(t('call.refused.busy'));
  else CallPage.returnToTheCall();
  return true;
}

async function placing<T>(place: () => Promise<T>): Promise<T> {
  isPlacing = true;
  try {
    return await sayWhileItIsSlow(t('call.status.calling'), place());
  } finally {
    isPlacing = false;
  }
}
