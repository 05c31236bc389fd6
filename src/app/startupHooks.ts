import { first } from 'rxjs';
import { BootstrapRouteGuard } from '../account/BootstrapRouteGuard.ts';
import { dropAStaleSignIn } from '../account/dropAStaleSignIn.ts';
import { handToTheOwner } from '../account/saved/handToTheOwner.ts';
import { CustomerAuthRemoteDataSource } from '../account/session/CustomerAuthRemoteDataSource.ts';
import { AccountVisit } from '../account/visit/AccountVisit.ts';
import { beginVisit } from '../account/visit/beginVisit.ts';
import { CallWatchService } from '../calls/CallWatchService.ts';
import { anSosIsStored } from '../entry/anSosIsStored.ts';
import { theServersWord } from '../entry/theServersWord.ts';
import { TheScreenTurns } from '../host/TheScreenTurns.ts';
import { WhatKindOfDevice } from '../host/WhatKindOfDevice.ts';
import { AskedEarly } from '../network/AskedEarly.ts';
import { quietly } from '../network/quietly.ts';
import { ClientErrorReporter } from '../reporting/ClientErrorReporter.ts';
import { AnUpdateOnOffer } from '../reporting/updates/AnUpdateOnOffer.ts';
import { getIt } from '../services.ts';
import { prefs, type SharedPrefsStorageService } from '../storage/SharedPrefsStorageService.ts';
import { speakTheAppsLanguage } from '../ui/texts/speakTheAppsLanguage.ts';
import { appThemeController } from '../ui/theme/appThemeController.ts';
import { TheSoundComesFirst } from '../voice/TheSoundComesFirst.ts';
import { configureDependencies } from './dependencies.ts';
import { reportWhenWeCan, traceAFailure } from './guardedZone.ts';
import { pageThatAsks } from './routeGuard.ts';
import type { StartupHooks } from './Startup.ts';
import { theApp } from './theApp.ts';

const latestVersion = new AskedEarly(() => AnUpdateOnOffer.ask());

/** What the start-up of the real app does, in order. */
export const startupHooks: StartupHooks = {
  async work(nextStep) {
    void CallWatchService.setForeground(true);
    await TheSoundComesFirst.leaveTheSoundToUs();
    nextStep('loading its parts');
    // Where it gets lost, `AppStartup` asks for it again. An error of the program looks the same there.
    await Promise.all([theApp.load().catch(startupHooks.report), readWhatIsSaved()]);
    nextStep('setting the screen up');
    TheScreenTurns.instance.start();
    nextStep('getting the colours ready');
    appThemeController.init();
    await speakTheAppsLanguage();
  },

  afterWork() {
    // The splash has been drawn by now, so that the window has its size.
    TheScreenTurns.instance.decide('first_frame');
    void WhatKindOfDevice.current();
    leaveTheHostItsWords();
    getIt.get(ClientErrorReporter).installGlobalHandlers();
    sendTheReportsThatWaited();
    void prefs().setBoolValue('app_running', true);
  },

  askWhetherWeMayOpen: (fresh) => (fresh ? AnUpdateOnOffer.ask(true) : latestVersion.ask()),

  // An SOS of the page before is only stored until the app, which has just opened, takes it up.
  somethingMustGoOn: () => !pageThatAsks.mayCome('newVersion') || anSosIsStored(),

  report(error) {
    traceAFailure('step_failed', error, { source: 'startup_init' });
    reportWhenWeCan(error, { fatal: true, source: 'startup_init' });
  },
};

async function readWhatIsSaved(): Promise<void> {
  await configureDependencies();
  latestVersion.askEarly();
  await handToTheOwner(prefs());
  await dropAStaleSignIn(prefs());
  await beginVisit(prefs());
  askTheServerEarly(prefs());
  beginWithWhatIsLarge();
}

/** The entry screen and the talk screen need these answers, and both are still to be loaded and drawn. */
function askTheServerEarly(store: SharedPrefsStorageService): void {
  if (location.pathname === '/' && BootstrapRouteGuard.hasTrustedActiveBootstrap(store)) {
    theServersWord.askEarly();
  }
  const visit = AccountVisit.current.value;
  if (visit) getIt.get(CustomerAuthRemoteDataSource).askForTheChannelsEarly(visit);
}

/** The talk screen is part of it. Whoever is not signed in comes to the sign-in first. */
function beginWithWhatIsLarge(): void {
  AccountVisit.current
    .pipe(first(Boolean))
    .subscribe(() => void import('./shell/aroundTheAccount.ts').catch(() => {}));
}

/** Without a configuration nothing may be reported, and the sign-in page does without the reporters' code. */
function sendTheReportsThatWaited(): void {
  if (!prefs().hasKey('customer_bootstrap_config')) return;
  void quietly(() => getIt.get(ClientErrorReporter).flushPending());
  import('../reporting/ClientPresenceAvailabilityReporter.ts')
    .then(({ ClientPresenceAvailabilityReporter }) =>
      ClientPresenceAvailabilityReporter.instance.flushPending(),
    )
    .catch(() => {});
}

/** The texts come with the first page; the splash does without them. */
function leaveTheHostItsWords(): void {
  import('../ui/texts/NoticeWords.ts')
    .then(({ NoticeWords }) => NoticeWords.writeForAndroid())
    .catch(() => {});
}
