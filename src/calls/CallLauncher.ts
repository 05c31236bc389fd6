import { AccountVisit } from '../account/visit/AccountVisit.ts';
import type { ChatScope } from '../messages/ChatScope.ts';
import { DirectoryNames } from '../messages/DirectoryNames.ts';
import { t } from '../ui/texts/PttLocalizations.ts';
import type { TextKey } from '../ui/texts/TextKey.ts';
import { AppNotifications } from '../ui/toasts/AppNotifications.ts';
import { CallFlow } from './CallFlow.ts';
import { type CallStart, CustomerCallService, nobodyKnows } from './CustomerCallService.ts';
import { endTheLostCall, type WhomItRings } from './endTheLostCall.ts';
import { noCallsOnAChannel } from './noCallsOnAChannel.ts';
import { IncomingCallWatch } from './notices/IncomingCallWatch.ts';
import { OneVoicePath } from './OneVoicePath.ts';
import { OngoingCall } from './OngoingCall.ts';
import { CallState } from './records/CallState.ts';
import { CallPage } from './screen/CallPage.tsx';
import { callQuestions } from './screen/callQuestions.tsx';

const toasts = AppNotifications.instance;
/** Then a press looks like nothing. A refusal mostly comes sooner, and needs no page. */
const isSlowAfter = 1_000;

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
  /** As its page shows it until the server has named it. */
  readonly call: CallState;
  /** For a refusal without words of its own. */
  readonly failure: TextKey;
}

const groupCall = CallState.toBePlaced({ is_group: true });

/** How every screen places a call. Each way ends when the call's page has closed, or at the first refusal. */
export const CallLauncher = {
  confirmAndCall(name: string, userId: number): Promise<void> {
    const peer_name = DirectoryNames.instance.nameOr(name, userId);
    return launch({
      confirm: () =>
        callQuestions.place(peer_name, noCallsOnAChannel(AccountVisit.current.value).has(userId)),
      start: (calls) => calls.start(userId),
      whom: [userId],
      call: CallState.toBePlaced({ peer_id: userId, peer_name }),
      failure: 'call.place.failed',
    });
  },

  confirmAndStartGroup: (userIds: readonly number[]): Promise<void> =>
    launch({
      confirm() {
        if (userIds.length >= 2) return callQuestions.startGroup(userIds.length);
        toasts.warning(t('call.refused.needsTwo'));
        return false;
      },
      start: (calls) => calls.startGroup(userIds),
      whom: userIds,
      call: groupCall,
      failure: 'call.start.failed',
    }),

  /** The conversation's page has asked its own question. */
  startForConversation: (groupId: number | null, scope: ChatScope): Promise<void> =>
    launch({
      start: (calls) => calls.startConversationGroup(groupId, scope),
      whom: null,
      call: groupCall,
      failure: 'call.start.failed',
    }),
};

async function launch({ confirm, start, whom, call, failure }: Launch): Promise<void> {
  const visit = AccountVisit.current.value;
  const voice = OneVoicePath.instance;
  if (!visit || (await isOnAnother())) return;
  if (confirm && !(await confirm())) return;
  if (voice.isOnAChannel && !(await callQuestions.leaveToCall(voice.channelName))) return;
  // A call may have come in while the person thought about it.
  if ((await isOnAnother()) || visit.isOver) return;

  const pressedAt = Date.now();
  const flow = CallFlow.begin(call, { incoming: false });
  const isSlow = setTimeout(() => flow.isOver || CallPage.open(flow), isSlowAfter);
  const { error } = await flow.place(start);
  clearTimeout(isSlow);
  if (error === nobodyKnows)
    void endTheLostCall(new CustomerCallService({ visit }), visit, { whom, pressedAt }).then(() =>
      flow.isSettled(),
    );
  // Two may call each other in the same moment. The one who is refused has a ring to answer, which takes the phone.
  if (error === 'customer_call_already_active') await IncomingCallWatch.of(visit).look(visit);
  if (flow.isOver || visit.isOver) return;
  if (flow.stage !== 'placing') return CallPage.open(flow).closed;
  toasts.error(t(refusals.get(error) ?? failure));
  void flow.step('end');
}

/** Their own comes back to the front: its page may have been left. */
async function isOnAnother(): Promise<boolean> {
  const ongoing = OngoingCall.instance;
  if (!(await ongoing.keepsOutAnother())) return false;
  if (ongoing.flow?.incoming && !ongoing.flow.isUp)
    toasts.warning(t('call.refused.busy'), { waitsForThem: false });
  else CallPage.returnToTheCall();
  return true;
}
