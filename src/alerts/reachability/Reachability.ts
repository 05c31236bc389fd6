import { auditTime, bufferCount, filter, Subscription, skip } from 'rxjs';
import { storedAccounts } from '../../account/saved/storedAccounts.ts';
import { SessionRenewal } from '../../account/session/SessionRenewal.ts';
import { AccountVisit } from '../../account/visit/AccountVisit.ts';
import { LiveStateService } from '../../channel/live/LiveStateService.ts';
import { pushChannel } from '../../host/channels/pushChannel.ts';
import { isCallForHelp } from '../../messages/alerts/alertKinds.ts';
import { callForHelp } from '../../messages/alerts/phrasings.ts';
import { DirectoryNames } from '../../messages/DirectoryNames.ts';
import type { JsonObject } from '../../network/contractReaders.ts';
import { quietly } from '../../network/quietly.ts';
import { getIt } from '../../services.ts';
import { prefs } from '../../storage/SharedPrefsStorageService.ts';
import { AlertCentre } from '../centre/AlertCentre.ts';
import { EmergenciesToSee } from '../centre/EmergenciesToSee.ts';
import { LeftToAToast } from '../centre/LeftToAToast.ts';
import { anSosWaitsFor } from '../wake/anSosWaitsFor.ts';
import { isOfThisAccount } from '../wake/isOfThisAccount.ts';
import { PhoneWake } from '../wake/PhoneWake.ts';
import { PhoneWakeMessage } from '../wake/PhoneWakeMessage.ts';
import { WakeServiceClient } from '../wake/WakeServiceClient.ts';

const centre = AlertCentre.instance;
const phone = PhoneWake.instance;
const catchUpFirstFor = 5_000;
/** Where its conversation is open on another device, a message is read before its alert has been taken up here. */
const alertIsHereWithin = 1_000;

/** Keeps open the ways by which an alert reaches the running app: the live line, push and catch-up. */
export const Reachability = {
  start(): Subscription {
    const running = new Subscription();
    running.add(followLiveAlerts());
    running.add(keepThePlaceInTheList());
    running.add(followReading());
    running.add(pushChannel.arrivals.subscribe(arrivedWhileOpen));
    running.add(pushChannel.newTokens.subscribe((token) => phone.tokenChanged(token)));
    running.add(
      SessionRenewal.sessionsCameGood.pipe(skip(1)).subscribe(() => phone.makeSureTheServerKnows()),
    );
    return running;
  },

  /**
   * Makes up for what was missed, and then sees to it that the server can wake this phone. The first catch-up takes all
   * that is listed for old, and what a push tells of is not. A slow one keeps no phone from being woken.
   */
  async refresh(): Promise<void> {
    void EmergenciesToSee.of(AccountVisit.current.value).lookAgain();
    await quietly(catchUp, catchUpFirstFor);
    await phone.makeSureTheServerKnows();
  },
};

const catchUp = () => new WakeServiceClient(prefs()).catchUp(centre);

const followLiveAlerts = () =>
  getIt.get(LiveStateService).changes.subscribe(({ action, event }) => {
    if (action === 'alertRaised') void centre.raiseUnlessAnswered(event.data);
    // Without a connection none came by the line, and the server may not have heard how to wake this phone.
    if (action === 'refillNeeded') void Reachability.refresh();
  });

/** Only the newest alerts are remembered one by one. The others must lie below the device's place before a reload. */
const keepThePlaceInTheList = () =>
  getIt
    .get(LiveStateService)
    .changes.pipe(
      filter(({ action }) => action === 'alertRaised'),
      bufferCount(100),
    )
    .subscribe(() => quietly(catchUp));

const followReading = () =>
  getIt
    .get(LiveStateService)
    .changes.pipe(
      filter(({ action }) => action === 'readStateMoved'),
      auditTime(alertIsHereWithin),
    )
    .subscribe(() => void LeftToAToast.of(AccountVisit.current.value).somethingWasRead());

async function arrivedWhileOpen(data: JsonObject): Promise<void> {
  const push = PhoneWakeMessage.tryParse(data);
  if (!push || !PhoneWakeMessage.stillWorthShowing(push)) return;
  const { wakeId, kind } = push;
  const isSos = isCallForHelp(push);
  const client = new WakeServiceClient(prefs());
  const isAnswered = () => client.answered.wasPushAnswered(push);
  let isHeld: boolean | null = null;
  const asking = async () => {
    await catchUp();
    // It may have shared a run that had asked before this event was listed.
    if (!isAnswered()) await catchUp();
    if (isSos && !isAnswered()) isHeld = await client.stillHolds(wakeId, kind);
  };
  await quietly(asking, isSos ? anSosWaitsFor : undefined);
  // Another account's SOS is not held here either.
  const isOver = isHeld === false && !storedAccounts.areSeveral(prefs());
  if (!isSos || isOver || isAnswered()) return;
  const isOwn = isOfThisAccount(isHeld, prefs());
  if (isOwn && !(await client.answered.claim(wakeId, kind))) return;
  if (!isOwn) return centre.raise(PhoneWakeMessage.ofAnyAccount(push));
  const alert = PhoneWakeMessage.asPlainAlert(push);
  const caller = DirectoryNames.instance.nameOr('', alert.actorUserId);
  await centre.raise({ ...alert, ...callForHelp(caller, alert.body) });
}
