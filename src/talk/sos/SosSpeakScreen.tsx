/*
 * Tells how a call for help stands after its countdown, and what can still be done about it. Hooks
 * bring in the SOS, the place, the whisper, the link and the rights; from these the screen works
 * out one hint, a list of notes and the buttons, and hands them to SosPage. Ending and closing
 * both go through end(), which ignores a tap that comes too soon after something lay over the
 * page. Mark draws the sign, and ownPlaceInWords the line about the position.
 */
import SosIcon from '~icons/material-symbols/sos-rounded';
import WarningIcon from '~icons/material-symbols/warning-rounded';
import { usePermissions } from '../../account/rights/usePermissions.ts';
import { ChannelListBloc } from '../../channel/bloc/ChannelListBloc.ts';
import { ParticipantsBloc } from '../../channel/bloc/ParticipantsBloc.ts';
import { SocketBloc } from '../../channel/bloc/SocketBloc.ts';
import { SocketRepository } from '../../channel/SocketRepository.ts';
import { OwnSos } from '../../channel/sos/OwnSos.ts';
import { PositionFix } from '../../host/PositionFix.ts';
import { DirectoryNames } from '../../messages/DirectoryNames.ts';
import { shortTime } from '../../messages/whenItWasSent.ts';
import { distanceLabel } from '../../places/distanceLabel.ts';
import { getIt } from '../../services.ts';
import { prefs } from '../../storage/SharedPrefsStorageService.ts';
import { Button } from '../../ui/controls/Button.tsx';
import { openModals } from '../../ui/layout/modals.ts';
import { useResponsive } from '../../ui/layout/useResponsive.ts';
import { openPages } from '../../ui/pages/openPages.ts';
import { Pages } from '../../ui/pages/Pages.ts';
import { t } from '../../ui/texts/PttLocalizations.ts';
import { useNow } from '../../ui/useNow.ts';
import { useSinceItWas } from '../../ui/useSinceItWas.ts';
import { useValue } from '../../ui/useValue.ts';
import { PttSessionServiceController } from '../../voice/PttSessionServiceController.ts';
import { useAudioRoute } from '../../voice/useAudioRoute.ts';
import { hasAWayToAChannel } from './hasAWayToAChannel.ts';
import { askInTheBranch, callAgain, mayAskInTheBranch } from './openSOS.ts';
import { endOwnSos } from './ownSosActions.ts';
import { placeInWords } from './placeInWords.ts';
import styles from './SosPage.module.css';
import { SosPage } from './SosPage.tsx';
import { SosRadarPulse } from './SosRadarPulse.tsx';
import { useOwnSos } from './useOwnSos.ts';
import { useOwnSosPage } from './useOwnSosPage.ts';

/** Whoever has just answered a question over this page, or left one of these, may tap there again or go back once more. */
const aSecondTap = 2_000;
/**
 * Names of pushed pages, compared with the top page and with the one right under this screen. A
 * page renamed elsewhere would lose its guard against a second tap.
 */
const pagesOverIt = ['call', 'whileTheyAreHeard'];

/** How the person's call for help stands. */
export function SosSpeakScreen() {
  const { sos, words, isAlone, isHeard, leavesItsAlert, endsWithThePage } = useOwnSos();
  const isOut = OwnSos.isOut(sos);
  const place = useValue(getIt.get(SocketRepository).ownSosPlace);
  const lacksNotices = useValue(PttSessionServiceController.instance.lacksNotices);
  const { speakerOutputMuted: isCut } = useAudioRoute();
  const { whisper } = useValue(getIt.get(ParticipantsBloc).state);
  useNow(1_000);
  // The value is not used here: the subscription renders the screen again when pages change, as
  // Pages.top and openPages.value are plain reads.
  useValue(openPages);
  const isCovered = useValue(openModals).length > 0 || pagesOverIt.includes(Pages.top ?? '');
  // Once the countdown is over, it comes up over them, too.
  const under = openPages.value.at(-2);
  // With fewer than two pages open there is none under this one, and the answer is false.
  const cameOverOne = under?.kind === 'pushed' && pagesOverIt.includes(under.name ?? '');
  const sinceItWasCovered = useSinceItWas(isCovered, cameOverOne);
  // The time is asked for at the tap, not at the last render. The page hook gets the same
  // function, so leaving by that way is held back as well.
  const end = () => {
    if (sinceItWasCovered() > aSecondTap) endOwnSos();
  };
  useOwnSosPage('/sos_speak', end);
  // The results of this line and the next are dropped. They are there to render again when rights
  // or channels change, because mayAskInTheBranch() and hasAWayToAChannel() are called afresh in
  // each render.
  usePermissions();
  useValue(getIt.get(ChannelListBloc).state);
  const link = useValue(getIt.get(SocketBloc).channelLink);
  const mayGoOut = hasAWayToAChannel();

  // No hook may follow this return, or their number would differ between renders.
  if (!words) return null;
  // Either the alert is not confirmed yet, or it is live on a channel with nobody else on it. Only
  // then is the branch chat offered beside "End SOS".
  const reachesNobody = sos.kind === 'waiting' || (sos.kind === 'live' && isAlone);
  const whereTheyAre = place ? [ownPlaceInWords(place)] : [];
  // The others see a rough place as if it were exact, and an old one as if they were still there.
  const isTrue = place && !PositionFix.isFarOff(place) && PositionFix.isRecent(place);
  // A place helps only if it is close enough, recent and already told. With no place this is falsy
  // too, so whoever is heard is asked to say where they are.
  const othersFindThem = isTrue && !place.isUntold;
  if (isHeard && !othersFindThem) whereTheyAre.push(t('sos.sayWhereYouAre'));
  const whisperer = whisper && DirectoryNames.instance.labelOver(whisper.socketId, whisper.name);
  // Not instead of their own place: the whisper may ask just for that.
  const whoHearsIt = t(isCut ? 'ptt.whisperUnheard' : 'ptt.floorWhisperHint');
  const unheard = isCut ? [t('ptt.youHearNobody')] : [];
  // A whisper takes the place of the note about the cut speaker, and its last sentence says then
  // that it can't be heard.
  const whatTheyHear = whisper ? [`${whisperer} ${t('ptt.isWhisperingToYou')} ${whoHearsIt}`] : unheard;
  // One reason is enough: if the SOS ends with the page, missing notifications are not mentioned.
  const whyToStay = endsWithThePage ? 'sos.keepTheAppOpen' : lacksNotices && 'ptt.notificationsAreOff';
  const staysOpen = whyToStay ? [t(whyToStay)] : [];
  // After a failure that leaves its alert behind, that is the only note: position and sound are
  // left out.
  const notes =
    OwnSos.hasFailed(sos) && leavesItsAlert
      ? [t('sos.leavesItsAlert')]
      : [...whatTheyHear, ...whereTheyAre, ...staysOpen];
  const hint = OwnSos.hasFailed(sos) && !mayGoOut ? t('sos.noWayToAChannel') : words.hint;
  // While the connection stands, only the sound is lost, and it comes back by itself.
  const isOffTheChannel = link !== 'onTheChannel' && !getIt.get(SocketRepository).socketId;
  // Until they have a new one, the server lets them onto no channel.
  const needsAPassword = OwnSos.isOn(sos) && isOffTheChannel && prefs().getBoolValue('must_change_password');
  return (
    <SosPage
      {...words}
      hint={needsAPassword ? t('sos.passwordDue') : hint}
      mark={<Mark sos={sos} />}
      notes={notes}
      isOut={isOut}
    >
      {OwnSos.hasFailed(sos) ? (
        <>
          {(mayGoOut || mayAskInTheBranch()) && (
            <Button big wide data-sure-press onClick={callAgain}>
              {t(mayGoOut ? 'action.tryAgain' : 'sos.askInTheBranch')}
            </Button>
          )}
          <Button big wide kind="outlined" onClick={end}>
            {t('sos.close')}
          </Button>
        </>
      ) : (
        <>
          {reachesNobody && mayAskInTheBranch() && (
            <Button big wide data-sure-press onClick={askInTheBranch}>
              {t('sos.askInTheBranch')}
            </Button>
          )}
          <Button big wide kind="outlined" onClick={end}>
            {t('sos.end')}
          </Button>
        </>
      )}
    </SosPage>
  );
}

/** They read it out to a rescue service, and may have walked on since. */
function ownPlaceInWords(fix: PositionFix): string {
  const [isExact, isNew] = [PositionFix.isExact(fix), PositionFix.isNew(fix)];
  const place = placeInWords(fix);
  const time = shortTime(fix.at);
  // A place of 40 minutes ago with 9 m of accuracy gets its time only, "at 09:20". With 800 m it
  // goes on below and gets the distance too.
  if (isExact) return isNew ? t('sos.yourPlace', { place }) : t('sos.yourPlaceAt', { place, time });
  const distance = distanceLabel(fix.accuracyMetres);
  return isNew
    ? t('sos.yourRoughPlace', { place, distance })
    : t('sos.yourRoughPlaceAt', { place, distance, time });
}

/** It pulses only while the service is known to have the alert. */
function Mark({ sos }: { sos: OwnSos }) {
  const { width, height } = useResponsive();
  // "notHeard" pulses too: the alert has arrived, and only the voice is missing.
  const isConfirmed = sos.kind === 'live' || sos.kind === 'notHeard';
  const hasFailed = OwnSos.hasFailed(sos);
  const disc = (
    <div
      className={styles.disc}
      data-look={isConfirmed ? 'out' : hasFailed ? 'failed' : undefined}
      aria-hidden="true"
    >
      {hasFailed ? <WarningIcon /> : <SosIcon />}
    </div>
  );
  if (!isConfirmed) return disc;
  // The smallest of the three wins, so the rings fit either way round: 400 by 800 gives 300, 264
  // and 320, so 264.
  return (
    <SosRadarPulse size={Math.min(width * 0.75, height * 0.33, 320)} color="#e5484d" rings={3}>
      {disc}
    </SosRadarPulse>
  );
}
