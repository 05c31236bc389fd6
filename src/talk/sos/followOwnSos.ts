import {
  distinctUntilChanged,
  EMPTY,
  filter,
  first,
  map,
  pairwise,
  type Subscription,
  switchMap,
  takeUntil,
  takeWhile,
  timer,
} from 'rxjs';
import SosIcon from '~icons/material-symbols/sos-rounded';
import { AccountVisit } from '../../account/visit/AccountVisit.ts';
import { ActiveCallGuard } from '../../calls/ActiveCallGuard.ts';
import { SocketBloc } from '../../channel/bloc/SocketBloc.ts';
import { whyNotHeard } from '../../channel/bloc/whyNotHeard.ts';
import { SocketRepository } from '../../channel/SocketRepository.ts';
import { sayOverTheMicrophone } from '../../channel/sayOutLoud.ts';
import { OwnSos } from '../../channel/sos/OwnSos.ts';
import { sayOfOwnSos } from '../../channel/sos/sayOfOwnSos.ts';
import type { VoiceWay } from '../../channel/sound/VoiceWay.ts';
import { appLifecycle } from '../../host/appLifecycle.ts';
import { inAndroidHost } from '../../host/inAndroidHost.ts';
import { SystemNotices } from '../../notifications/SystemNotices.ts';
import { getIt } from '../../services.ts';
import { t } from '../../ui/texts/PttLocalizations.ts';
import type { TextKey } from '../../ui/texts/TextKey.ts';
import { AppNotifications } from '../../ui/toasts/AppNotifications.ts';
import { isAccessory } from '../../voice/AudioOutputOption.ts';
import { AudioRouteController } from '../../voice/AudioRouteController.ts';
import { showOwnSos } from './ownSosActions.ts';
import { sosUnconfirmed, sosUnheard } from './sosInWords.ts';

/** A break is mostly over sooner. */
const takesLong = 15_000;
/** On a channel just joined, the microphone opens a moment after the SOS. */
const opensWithin = 2_000;
/** An earlier "No answer came" would pass for what came of "End SOS". */
const readsOfItsEnd = 5_000;
const stoppedCard = 'own-sos-stopped';
const cardOf = (report: 'start' | 'end') => `own-sos-${report}-acknowledged`;
const isLookedAt = appLifecycle.pipe(first((state) => state === 'resumed'));
const clearNotice = () => void SystemNotices.instance.clearOwnSos();

/** Tells what became of the person's call for help, also where they don't look at its page. */
export function followOwnSos(): Subscription {
  const { ownSos, voiceWay } = getIt.get(SocketBloc);
  const channel = getIt.get(SocketRepository);
  let wereToldToWait = false;
  let failuresComeAgain: ReturnType<typeof setTimeout> | undefined;
  const tellToWait = (words: TextKey) => {
    wereToldToWait = true;
    void sayOfOwnSos(words, ownSos);
  };
  const following = ownSos.pipe(pairwise()).subscribe(([before, sos]) => {
    // Nobody can swipe it away on a phone. After the end of a session they have still to hear of the failure.
    if (OwnSos.hasFailed(before) ? AccountVisit.current.value : sos.kind === 'none') clearNotice();
    if (OwnSos.hasFailed(sos)) tellOfTheFailure(sos);
    // Also while nobody looks: whoever takes the phone out of their pocket finds it.
    if (OwnSos.isUnderWay(sos) && !OwnSos.isOn(before)) showOwnSos();
    if (wereToldToWait && sos.kind === 'live') void sayWhenToSpeak();
    wereToldToWait = false;
    if (sos.kind === 'waiting') tellToWait('sos.notConfirmedAloud');
    const toasts = AppNotifications.instance;
    clearTimeout(failuresComeAgain);
    if (sos.kind === 'none') failuresComeAgain = setTimeout(holdBackFailures, readsOfItsEnd, 0);
    else if (before.kind === 'none') holdBackFailures(Date.now());
    // The end of an earlier one is no news of the one that is under way.
    toasts.takeBack(cardOf(OwnSos.isUnderWay(sos) ? 'end' : 'start'));
    if (before.kind === 'counting' && sos.kind === 'none') sayThatNobodyWasCalled();
  });
  following.add(() => clearTimeout(failuresComeAgain));
  const lostForLong = ownSos.pipe(
    switchMap(({ kind }) => (kind === 'unconfirmed' ? timer(takesLong) : EMPTY)),
  );
  // The others have its alert: "not confirmed yet" would say that they may not.
  following.add(
    lostForLong.subscribe(() => tellToWait(sosUnconfirmed(channel.sos.isOnTheAir, voiceWay.value))),
  );
  // Whoever it is about finds its page, and nobody else is to read of it.
  following.add(
    AccountVisit.current.subscribe((visit) => visit && AppNotifications.instance.takeBack(stoppedCard)),
  );
  if (inAndroidHost) following.add(isLookedAt.subscribe(clearNotice));
  const isTrueOf = {
    start: () => OwnSos.isOn(ownSos.value),
    end: () => !OwnSos.isUnderWay(ownSos.value) && !channel.isMyPlaceElsewhere,
  };
  // The call does not depend on its report, so one that failed would only frighten.
  following.add(
    channel.sosSubmission.subscribe(({ type, status, message }) => {
      if (status !== 'acknowledged' || !isTrueOf[type]()) return;
      AppNotifications.instance.success(message, { whenLocked: true, dedupeKey: cardOf(type) });
    }),
  );
  return following;
}

function holdBackFailures(since: number): void {
  const toasts = AppNotifications.instance;
  toasts.inDistressSince = since;
  toasts.lookAgain();
}

/** They were told to wait, and can't see whether they are heard by now. Who is not also hears when that changes. */
async function sayWhenToSpeak(): Promise<void> {
  const outputs = await AudioRouteController.instance.availableOutputs();
  if (!outputs.some(({ route }) => isAccessory(route))) return;
  const { voiceWay, ownSos, isAlone } = getIt.get(SocketBloc);
  const isSettled = (way: VoiceWay) => way === 'open' || whyNotHeard(way) !== null;
  voiceWay
    .pipe(
      switchMap((way) => timer(isSettled(way) ? 0 : opensWithin).pipe(map(() => way))),
      takeWhile((way) => way !== 'open', true),
      map((way) => (way === 'open' ? null : sosUnheard(way))),
      distinctUntilChanged(),
      takeUntil(ownSos.pipe(filter(({ kind }) => kind !== 'live'))),
    )
    .subscribe((whyUnheard) => {
      const heardBy = isAlone.value ? 'sos.alone' : 'sos.confirmedAloud';
      // Else "Speak now" waits behind a sentence that is no longer true, and is not said any more.
      const until = voiceWay.pipe(filter((now) => (now === 'open') === (whyUnheard !== null)));
      void sayOverTheMicrophone(whyUnheard ?? heardBy, { until });
    });
}

/** Its page has gone without a word, and not everybody sees that. */
function sayThatNobodyWasCalled(): void {
  AppNotifications.instance.info(t('sos.headsetCancelled'), { whenLocked: true, dedupeKey: cardOf('end') });
}

function tellOfTheFailure(sos: OwnSos): void {
  const isNotSent = sos.kind === 'notSent';
  const isSignedIn = AccountVisit.current.value !== null;
  const title = t(isNotSent ? 'sos.nothingSent' : 'sos.stopped');
  const whileSignedIn = isNotSent ? sos.why : t('sos.stoppedHint');
  const text = isSignedIn ? whileSignedIn : t(isNotSent ? 'sos.notSentSignIn' : 'sos.stoppedSignIn');
  AppNotifications.instance.takeBack(stoppedCard);
  if (isSignedIn) showItAfterTheCall();
  else {
    // Its page waits for them behind the sign-in.
    AppNotifications.instance.show(text, {
      title,
      type: 'error',
      priority: 'critical',
      icon: SosIcon,
      duration: 60_000,
      dedupeKey: stoppedCard,
      outlastsTheAccount: true,
      whenLocked: true,
    });
  }
  void sayOfOwnSos(isNotSent ? 'sos.nothingSentAloud' : 'sos.stopped', getIt.get(SocketBloc).ownSos);
  if (appLifecycle.value === 'resumed') return;
  void SystemNotices.instance.showOwnSos(text, title);
  if (!isSignedIn) isLookedAt.subscribe(clearNotice);
}

/** Whoever left their channel for a call was told then that this stops their SOS. */
function showItAfterTheCall(): void {
  const { ownSos } = getIt.get(SocketBloc);
  ActiveCallGuard.instance.busy.pipe(first((busy) => busy === 'free')).subscribe(() => {
    if (OwnSos.hasFailed(ownSos.value)) showOwnSos();
  });
}
