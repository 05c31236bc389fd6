/*
 * Reads the sign-in request from the query of the address, builds a SignInFlow for it, and shows
 * the form that belongs to the flow's current view. The flow holds the state and the forms get
 * nothing but the flow, so they act by calling it and the page redraws when its state changes.
 * `makeFlow` joins the flow to the stores, resolvers and use cases it works with. A flow lives as
 * long as its `SignIn` component: it is started before the first paint and closed on unmount, and
 * a new navigation brings a new one.
 */
import { useEffect, useLayoutEffect, useRef, useState } from 'react';
import { useLocation, useNavigate, useSearchParams } from 'react-router';
import {
  GuestLoginUseCase,
  LoginUseCase,
  SignupUseCase,
  SwitchAccountUseCase,
  SwitchServerUseCase,
} from '../account/accountUseCases.ts';
import { SavedLoginStore } from '../account/saved/SavedLoginStore.ts';
import { BranchAddressResolver } from '../account/servers/BranchAddressResolver.ts';
import { CustomerProfileImportParser } from '../account/servers/CustomerProfileImportParser.ts';
import { PanelCodeResolver } from '../account/servers/PanelCodeResolver.ts';
import { ServerConfigBloc } from '../account/servers/ServerConfigBloc.ts';
import { ServerProfileLocalDataSource } from '../account/servers/ServerProfileLocalDataSource.ts';
import { plainClient } from '../network/plainClient.ts';
import { getIt } from '../services.ts';
import { prefs } from '../storage/SharedPrefsStorageService.ts';
import { Button } from '../ui/controls/Button.tsx';
import { useBackStop } from '../ui/pages/thisPage.ts';
import { t } from '../ui/texts/PttLocalizations.ts';
import { PageBackground } from '../ui/theme/PageBackground.tsx';
import { useValue } from '../ui/useValue.ts';
import styles from './MergedLoginPage.module.css';
import { ActivationForm } from './signIn/ActivationForm.tsx';
import { AddressForm } from './signIn/AddressForm.tsx';
import { GuestForm } from './signIn/GuestForm.tsx';
import { JoinForm } from './signIn/JoinForm.tsx';
import { NoticeCard } from './signIn/NoticeCard.tsx';
import { OtherWaysIn } from './signIn/OtherWaysIn.tsx';
import { PasswordForm } from './signIn/PasswordForm.tsx';
import { ServerChoice } from './signIn/ServerChoice.ts';
import { SignInFlow, type SignInRequest } from './signIn/SignInFlow.ts';
import { useFocusThatFollows } from './signIn/useFocusThatFollows.ts';
import { WaitingForApproval } from './signIn/WaitingForApproval.tsx';

/**
 * Keyed by the flow's `view`. A new view needs its form here, since `SignIn` looks it up without a
 * fallback.
 */
const forms = {
  address: AddressForm,
  signIn: PasswordForm,
  activate: ActivationForm,
  join: JoinForm,
  guest: GuestForm,
  waiting: WaitingForApproval,
};

/** The way in: first the organisation's server, then whichever way that server has for this person. */
export function MergedLoginPage() {
  const [query] = useSearchParams();
  // The location's key differs for each navigation, even to the same address. As part of the
  // component's key below, it makes React drop the old `SignIn` with its flow and mount a fresh
  // one.
  const { key } = useLocation();
  const named = query.get('import');
  // `source` counts only together with `import`; without the latter the parser isn't called.
  const importCode = named && CustomerProfileImportParser.typed(named, query.get('source'));
  // With `?add=1&account=7`, `addsAccount` is true, `accountId` is '7' and `notice` is null. Only
  // the exact value '1' counts for `add`: 'true' would give false. These names are also written by
  // other screens that lead here, such as the gate's switch of accounts and EntryFlow's `notice`,
  // so they have to change together.
  const request = {
    importCode,
    notice: query.get('notice'),
    addsAccount: query.get('add') === '1',
    accountId: query.get('account'),
  };
  // Whoever is sent back here from the app's door finds a page that can be used.
  return <SignIn key={`merged_login_${importCode ?? ''}_${key}`} request={request} />;
}

function SignIn({ request }: { request: SignInRequest }) {
  const navigate = useNavigate();
  // Takes the request it was first mounted with. A later request doesn't reach an existing flow;
  // it arrives by way of the new key that `MergedLoginPage` sets. Paths that the flow goes to
  // replace this page in the history.
  const [flow] = useState(() => makeFlow(request, (path) => void navigate(path, { replace: true })));
  const { view, notice, goBackTo, busy } = useValue(flow.state);
  const page = useRef<HTMLElement>(null);
  useFocusThatFollows(flow, page);
  // Before anything is painted: nobody sees an empty form first.
  useLayoutEffect(() => flow.start(), [flow]);
  // The outer function does nothing on mount and returns the cleanup, so the flow is closed when
  // the page goes away.
  useEffect(() => () => flow.close(), [flow]);
  useBackStop(() => flow.back());

  // The capital letter is needed: JSX takes a lower-case tag for a plain HTML element, not for a
  // component held in a variable.
  const Form = forms[view];
  return (
    <PageBackground>
      <main ref={page} className={styles.page}>
        <div className={styles.column}>
          <header className={styles.brand}>
            <h1>{t('app.title')}</h1>
            <p>{t('signIn.tagline')}</p>
          </header>
          {notice?.kind === 'info' && <NoticeCard notice={notice} />}
          <Form flow={flow} />
          {goBackTo && (
            <Button kind="text" wide disabled={busy} onClick={() => flow.goBack()}>
              {goBackTo.displayName
                ? t('signIn.backTo', { name: goBackTo.displayName })
                : t('signIn.backToYourAccount')}
            </Button>
          )}
          {view === 'signIn' && <OtherWaysIn flow={flow} />}
        </div>
      </main>
    </PageBackground>
  );
}

/**
 * Called once for each mounted `SignIn`. The flow and its `ServerChoice` are handed the same
 * `store` and `profiles`, so what one writes there the other can read.
 */
function makeFlow(request: SignInRequest, goTo: (path: string) => void): SignInFlow {
  const store = prefs();
  const http = plainClient();
  const profiles = getIt.get(ServerProfileLocalDataSource);
  const choice = new ServerChoice({
    store,
    profiles,
    config: getIt.get(ServerConfigBloc),
    panelCodes: new PanelCodeResolver(http),
    branches: new BranchAddressResolver(http, store),
  });
  // `choice` is passed on as the very object made above, so whatever server it publishes is what
  // the flow sees.
  const services = {
    store,
    choice,
    profiles,
    savedLogins: getIt.get(SavedLoginStore),
    login: getIt.get(LoginUseCase),
    guestLogin: getIt.get(GuestLoginUseCase),
    signup: getIt.get(SignupUseCase),
    switchServer: getIt.get(SwitchServerUseCase),
    switchAccount: getIt.get(SwitchAccountUseCase),
    goTo,
  };
  return new SignInFlow(services, request);
}
