/*
 * Puts the headset tests, the live session for support and the phone's own settings on one page.
 * The page makes one QuickTestRun and one LongerTests, which share the stored results and ask each
 * other whether they are busy. Both are mutable objects outside React's state: they announce a
 * change through `changes`, and the page renders again and reads their fields. Which cards are
 * shown depends on what is running. Leaving the page stops the quick test and closes the longer
 * ones.
 */
import { useCallback, useEffect, useState } from 'react';
import ShareIcon from '~icons/material-symbols/share-outline';
import { LiveDebug } from '../../diagnostics/LiveDebug.ts';
import { liveDebugChannel, type PhoneSettingsScreen } from '../../host/channels/liveDebugChannel.ts';
import { inAndroidHost } from '../../host/inAndroidHost.ts';
import { askedTab } from '../../navigation/shownTab.ts';
import type { JsonObject } from '../../network/contractReaders.ts';
import { prefs } from '../../storage/SharedPrefsStorageService.ts';
import { IconButton } from '../../ui/controls/IconButton.tsx';
import { framePath } from '../../ui/pages/PageRoute.ts';
import { Pages } from '../../ui/pages/Pages.ts';
import { useIsInFront } from '../../ui/pages/thisPage.ts';
import { CardNote } from '../../ui/settingsKit/SettingsCard.tsx';
import { SettingsList } from '../../ui/settingsKit/SettingsList.tsx';
import { SettingsScaffold } from '../../ui/settingsKit/SettingsScaffold.tsx';
import { t } from '../../ui/texts/PttLocalizations.ts';
import { useValue } from '../../ui/useValue.ts';
import { LongerTests } from '../longer/LongerTests.ts';
import { MoreTests } from '../longer/MoreTests.tsx';
import { RunningTestCard } from '../longer/RunningTestCard.tsx';
import { QuickHeadsetTestCard } from '../quick/card/QuickHeadsetTestCard.tsx';
import { QuickTestResult } from '../quick/records/QuickTestResult.ts';
import { TheTestResults } from '../runs/TheTestResults.ts';
import { copyReport } from './copyReport.ts';
import { LiveSessionCard } from './LiveSessionCard.tsx';
import { PhoneSettingsCard } from './PhoneSettingsCard.tsx';
import styles from './page.module.css';
import { QuickTestRun } from './QuickTestRun.ts';
import { shareTheLog } from './shareTheLog.ts';
import { ThisPhoneCard } from './ThisPhoneCard.tsx';
import { useQuickTestInSight } from './useQuickTestInSight.ts';
import { useTalkChannel } from './useTalkChannel.ts';

const debug = LiveDebug.instance;

interface Phone {
  readonly header: JsonObject;
  readonly settingsScreens: readonly PhoneSettingsScreen[];
}

/** Where a person finds out, alone or with support, what becomes of the presses on their headset. */
export function HeadsetCheckPage() {
  // useState keeps what the initialiser made for the first render. Made anew on each render, the
  // objects would lose the running test and set off the clean-up below.
  const [{ results, quick, longer }] = useState(makeTheTests);
  const [phone, setPhone] = useState<Phone>({ header: {}, settingsScreens: [] });
  useValue(quick.changes);
  useValue(longer.changes);

  const readPhone = useCallback(async () => {
    const header = await debug.collectHeader();
    // The inner await is over before setPhone is called, so the header and the screens arrive
    // together.
    setPhone({ header, settingsScreens: await liveDebugChannel.settingsAvailable() });
  }, []);

  useEffect(() => {
    void readPhone();
    void debug.checkForRequest();
  }, [readPhone]);

  // Does nothing on mount; the clean-up is what counts. `left_page` also makes the quick run
  // switch off talk that may still be on.
  useEffect(
    () => () => {
      void quick.stop('left_page');
      void longer.close();
    },
    [quick, longer],
  );

  // Under another page nobody follows the test, while an SOS from the headset would still be practice only.
  const isInFront = useIsInFront();
  // Only the quick test stops here; the longer tests are closed on unmount. stop has no effect
  // while no quick test is being prepared or running.
  useEffect(() => {
    if (!isInFront) void quick.stop('left_page');
  }, [isInFront, quick]);

  // `quick.test` is still null while the quick test is being prepared, so the other cards stay
  // until it really runs. MoreTests gets isBusy, which covers the preparation as well.
  return (
    <SettingsScaffold
      title={t('livedebug.pageTitle')}
      actions={
        <IconButton
          label={t('livedebug.share')}
          icon={<ShareIcon />}
          data-testid="headset-check-share"
          onClick={() => void shareTheLog(results)}
        />
      }
    >
      <SettingsList>
        {!inAndroidHost && <CardNote>{t('hotkeys.headsetInABrowser')}</CardNote>}
        {inAndroidHost && !longer.running && <QuickCard quick={quick} longer={longer} />}
        {longer.running && <RunningTestCard tests={longer} />}
        {!quick.test && <LiveSessionCard />}
        {inAndroidHost && !quick.test && (
          <>
            <MoreTests tests={longer} isQuickTestBusy={quick.isBusy} />
            <ThisPhoneCard header={phone.header} readAgain={readPhone} />
            <PhoneSettingsCard available={phone.settingsScreens} />
          </>
        )}
      </SettingsList>
    </SettingsScaffold>
  );
}

function goToTheTalkScreen(): void {
  askedTab.next('talk');
  void Pages.goTo(framePath);
}

function makeTheTests() {
  const results = new TheTestResults(prefs());
  // `quick` is declared on the next line, so this function must not be called while LongerTests is
  // being constructed: that would throw a ReferenceError. Later calls find it in place.
  const longer: LongerTests = new LongerTests(results, () => quick.isBusy);
  const quick = new QuickTestRun(results, () => longer.running !== null);
  return { results, quick, longer };
}

interface QuickCardProps {
  quick: QuickTestRun;
  longer: LongerTests;
}

function QuickCard({ quick, longer }: QuickCardProps) {
  // The session code and the delivery below are read straight from LiveDebug, which can change
  // without either test saying so.
  useValue(debug.changes);
  const channel = useTalkChannel();
  const { finished } = quick;
  const last = longer.latest.get('quick');
  const card = useQuickTestInSight(quick);

  async function start() {
    // Resolves once the test has ended and its result was handed to the store, so readLatest can
    // pick up the new one. It resolves early when the test doesn't begin, and reading again then
    // does no harm.
    await quick.start();
    longer.readLatest();
  }

  // Without a finished test isSaved counts as true, since there is nothing that failed to be
  // stored. The last stored result is passed along either way.
  return (
    <section ref={card} tabIndex={-1} aria-label={t('livedebug.q.title')} className={styles.focusable}>
      <QuickHeadsetTestCard
        onCopyReport={finished && (() => void copyReport(finished.result))}
        runningTest={quick.test}
        finishedResult={finished?.result ?? null}
        lastStored={QuickTestResult.fromJson(last?.detail)}
        lastStoredAt={last?.at ?? null}
        onChannel={channel.isJoined}
        channelName={channel.name}
        sessionCode={debug.session?.code ?? null}
        starting={quick.isStarting}
        sessionWhy={finished?.why ?? null}
        finishedSession={finished?.session ?? null}
        isSaved={finished?.isSaved ?? true}
        delivery={finished && debug.deliveryOf(finished.from, finished.to)}
        onStart={start}
        onStop={() => void quick.stop()}
        onGoToChannel={goToTheTalkScreen}
        onClose={() => quick.forgetTheResult()}
      />
    </section>
  );
}
