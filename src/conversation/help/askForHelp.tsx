import { filter, skip } from 'rxjs';
import ErrorIcon from '~icons/material-symbols/error-outline-rounded';
import SosIcon from '~icons/material-symbols/sos-rounded';
import { MyAccount } from '../../account/profile/MyAccount.ts';
import { AccountVisit } from '../../account/visit/AccountVisit.ts';
import { perVisit } from '../../account/visit/perVisit.ts';
import { Unfinished } from '../../account/visit/Unfinished.ts';
import { ActiveCallGuard } from '../../calls/ActiveCallGuard.ts';
import { AMinuteOfTheirVoice } from '../../chat/AMinuteOfTheirVoice.ts';
import { mayHaveArrived } from '../../chat/ChatResult.ts';
import { CustomerChatService } from '../../chat/CustomerChatService.ts';
import { GroupChats } from '../../chat/GroupChats.ts';
import type { CallForHelp } from '../../chat/requests/callingForHelp.ts';
import { SecondTries } from '../../chat/SecondTries.ts';
import { addressKeyOf, type ConversationId } from '../../messages/ConversationId.ts';
import { isInFront } from '../../navigation/chatOnScreen.ts';
import { askQuestion } from '../../ui/elements/askQuestion.tsx';
import { lockSafePopup } from '../../ui/layout/lockSafePopup.ts';
import { bringWhatIsForHelpToFront } from '../../ui/layout/modals.ts';
import { LockSafeSurfaces } from '../../ui/pages/LockSafeSurfaces.ts';
import { Pages } from '../../ui/pages/Pages.ts';
import { pushPage } from '../../ui/pages/pushPage.ts';
import { AppNotifications } from '../../ui/toasts/AppNotifications.ts';
import styles from './askForHelp.module.css';
import { WhileTheyAreHeard } from './WhileTheyAreHeard.tsx';
import { whereTheyAre } from './whereTheyAre.ts';

export interface Call {
  readonly visit: AccountVisit;
  readonly conversation: ConversationId;
  /** The same for every try, also on the next page: no phone rings twice. */
  readonly clientKey: string;
  /** Of this call alone: the next one rings the phones anew. */
  readonly tries: SecondTries;
  /** The phone call that they were on as they asked. */
  readonly during?: string | null;
  /** Leads them to it. */
  readonly open?: (() => void) | undefined;
}

export interface SentCall {
  readonly messageId: number;
  /** What went with it. */
  readonly position: Pick<NonNullable<CallForHelp['position']>, 'isLive'> | null;
}

const toasts = AppNotifications.instance;
/** A microphone that takes longer than this is waiting for its permission. */
const microphoneOpensWithin = 3000;

/** Not the one that they are on already. */
const callComesUp = ActiveCallGuard.instance.busy.pipe(
  skip(1),
  filter((busy) => busy === 'inCall'),
);

function callTheyAreOn(): string | null {
  const { busy, callId } = ActiveCallGuard.instance;
  return busy.value === 'inCall' ? callId : null;
}

/** The conversations in which a call is being asked about or sent, be it one that the page before has begun. */
const underWay = perVisit(() => new Set<string>());
/** Whichever conversation it is about: another question would lie over it. */
let isQuestionOpen = false;

/** Tells everybody in a conversation that the person needs help and where, and adds a minute of their voice. */
export async function askForHelp(
  conversation: ConversationId,
  {
    peerName = '',
    whenSure = async () => {},
    open,
  }: { peerName?: string; whenSure?: () => Promise<void> } & Pick<Call, 'open'> = {},
): Promise<void> {
  const visit = AccountVisit.current.value;
  if (!visit) return;
  // A key that is pressed again and again asks once.
  if (isQuestionOpen || underWay(visit).has(addressKeyOf(conversation))) return bringWhatIsForHelpToFront();
  let askedFrom: string | undefined;
  const clientKey = crypto.randomUUID();
  const tries = new SecondTries();
  const call: Call = { visit, conversation, clientKey, tries, during: callTheyAreOn(), open };
  const sent = await whileUnderWay(call, async () => {
    isQuestionOpen = true;
    const isSure = await areTheySure(inWords(conversation, peerName, GroupChats.of(visit))).finally(() => {
      isQuestionOpen = false;
    });
    if (!isSure) {
      // It says that their call for help goes to a chat.
      toasts.takeBack('sos-refused');
      return null;
    }
    keep(call);
    await whenSure();
    askedFrom = Pages.top;
    return send(call);
  });
  if (sent) await addTheirVoice(call, sent, () => Pages.top === askedFrom);
}

export async function whileUnderWay<T>({ visit, conversation }: Call, work: () => Promise<T>): Promise<T> {
  const conversations = underWay(visit);
  const key = addressKeyOf(conversation);
  conversations.add(key);
  try {
    return await work();
  } finally {
    conversations.delete(key);
  }
}

/** With `sent`, once it has arrived: the next page doesn't send it again. */
function keep({ visit, conversation, clientKey }: Call, sent?: SentCall): void {
  const what = { conversation, messageId: sent?.messageId, isLive: sent?.position?.isLive };
  void Unfinished.of(visit).keep('unfinished_help', clientKey, what);
}

export const isDone = ({ visit, clientKey }: Call) =>
  void Unfinished.of(visit).drop('unfinished_help', clientKey);

function inWords({ scope }: ConversationId, peerName: string, chats: GroupChats): string {
  if (scope === 'private') return `this chat with ${peerName}`;
  if (scope === 'team') return `your ${chats.teamWord().toLowerCase()}`;
  return scope === 'branch' ? `your ${chats.branchWord().toLowerCase()}` : `this ${scope}`;
}

function areTheySure(where: string): Promise<boolean> {
  return askQuestion({
    ...lockSafePopup,
    outlastsItsPage: true,
    isForHelp: true,
    key: 'ask-for-help-sure',
    icon: <SosIcon className={styles.sign} aria-hidden="true" />,
    title: 'Ask for help?',
    body: `Everybody in ${where} is told at once, and their phones ring even with the app closed.`,
    notes: [
      'Where you are goes with it. Only the people who run this conversation, and anybody above you allowed to see it, can read that.',
      'The next minute is recorded and sent by itself. You can stop it early.',
    ],
    no: { label: 'Cancel', key: 'ask-for-help-no' },
    yes: { label: 'Ask for help', key: 'ask-for-help-yes', danger: true },
  });
}

export async function send(call: Call): Promise<SentCall | null> {
  const { visit, conversation, tries } = call;
  // Keeps the app over a locked phone until the page comes on which they are heard, or they read that nothing was sent.
  LockSafeSurfaces.handOver();
  // What was said of an earlier try must not be taken for the outcome of this one.
  for (const key of ['help-asked', 'help-voice', 'help-waits']) toasts.takeBack(key);
  toasts.show('Sending your call for help…', {
    icon: SosIcon,
    dedupeKey: 'help-sending',
    duration: 60_000,
    whenLocked: true,
  });
  const position = await whereTheyAre();
  const displayName = MyAccount.instance.standing.value.displayName;
  const service = new CustomerChatService(visit);
  const ring = (clientKey: string) => service.callForHelp(conversation, { clientKey, displayName, position });
  const result = await tries.send('help', call.clientKey, ring, Number.POSITIVE_INFINITY);
  toasts.takeBack('help-sending');
  if (result.kind === 'ok') {
    const sent = { messageId: result.value.messageId, position };
    keep(call, sent);
    return sent;
  }
  let wasRead = true;
  const triesAgain = await sayThatItFailed(mayHaveArrived(result), () => {
    wasRead = !visit.isOver;
    return wasRead;
  });
  // Where the question has gone with the account, the call goes on once that is back.
  if (!triesAgain && wasRead) isDone(call);
  else if (!visit.isOver) return send(call);
  else sayThatItWaits();
  return null;
}

function sayThatItWaits(): void {
  const words = 'Your call for help can only be tried again once you are signed in. Get help another way.';
  toasts.critical(words, 'help-waits', { outlastsTheAccount: true });
}

/** True to try again. `mustBeAnswered` is asked where it went away unread. */
function sayThatItFailed(perhapsTold: boolean, mustBeAnswered: () => boolean): Promise<boolean> {
  return askQuestion({
    ...lockSafePopup,
    outlastsItsPage: true,
    isForHelp: true,
    icon: <ErrorIcon className={styles.sign} aria-hidden="true" />,
    title: perhapsTold ? 'Perhaps nobody was told' : 'Nobody was told',
    body: perhapsTold
      ? 'No answer came. Try again, which rings no phone twice, or call on a channel.'
      : 'That could not be sent. Try again, or call on a channel.',
    no: { label: 'Close' },
    yes: { label: 'Try again', danger: true },
    mustBeAnswered,
  });
}

export async function addTheirVoice(call: Call, sent: SentCall, isStillThere: () => boolean): Promise<void> {
  const { visit } = call;
  const minute = new AMinuteOfTheirVoice(visit, callComesUp);
  // Not the page's to tell: the upload may outlast it.
  minute.outcome.subscribe((outcome) => {
    if (outcome !== 'later') isDone(call);
    if (outcome !== 'notSent' && outcome !== 'unsure') return;
    const voice = outcome === 'unsure' ? 'perhaps without your voice' : 'your voice could not be sent';
    toasts.critical(`Your call for help went out, but ${voice}.`, 'help-voice', { outlastsTheAccount: true });
  });
  const waiting = setTimeout(() => sayItWent(call), microphoneOpensWithin);
  // Somebody may have called back before the answer came.
  const now = callTheyAreOn();
  const isCalledBack = now !== null && now !== call.during;
  const began = !isCalledBack && (await minute.begin(sent.messageId));
  if (!began) isDone(call);
  clearTimeout(waiting);
  toasts.takeBack('help-asked');
  if (visit.isOver) return;
  if (!began || !isStillThere()) return sayItWent(call, { voice: !began, position: !sent.position });
  const isInItsChat = isInFront(call.conversation);
  await pushPage((close) => <WhileTheyAreHeard minute={minute} position={sent.position} close={close} />, {
    name: 'whileTheyAreHeard',
  });
  if (!isInItsChat && !visit.isOver && isStillThere()) sayItWent(call);
}

/** The question promised their position and their voice: one card says what became of the call. */
export function sayItWent({ open }: Call, lacks = { voice: false, position: false }): void {
  const words = [
    'Help asked for.',
    lacks.position && 'Your position could not be sent.',
    lacks.voice && 'Your voice is not being recorded.',
  ];
  const message = words.filter(Boolean).join(' ');
  toasts.show(message, {
    ...(lacks.position || lacks.voice ? { type: 'error', priority: 'critical' } : { type: 'success' }),
    icon: SosIcon,
    dedupeKey: 'help-asked',
    whenLocked: message,
    actionLabel: 'Open',
    onAction: open,
  });
}
