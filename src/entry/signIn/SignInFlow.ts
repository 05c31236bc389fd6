import { BehaviorSubject } from 'rxjs';
import type { SwitchAccountParams, SwitchServerParams } from '../../account/accountUseCases.ts';
import { BootstrapRouteGuard } from '../../account/BootstrapRouteGuard.ts';
import { CustomerAccountScope } from '../../account/CustomerAccountScope.ts';
import { type BaseUseCase, type Failure, plainFailureMessage, type Result } from '../../account/failure.ts';
import type { AccountProfileEntity } from '../../account/saved/AccountProfileEntity.ts';
import { type SavedLogin, SavedLoginStore } from '../../account/saved/SavedLoginStore.ts';
import { storedAccounts } from '../../account/saved/storedAccounts.ts';
import { CustomerProfileImportParser } from '../../account/servers/CustomerProfileImportParser.ts';
import type { ServerProfileLocalDataSource } from '../../account/servers/ServerProfileLocalDataSource.ts';
import type {
  GuestLoginParams,
  LoginParams,
  SignupParams,
  WhichBranch,
} from '../../account/session/signIn.ts';
import { whoLeftLast } from '../../account/visit/accountLeaves.ts';
import { quietly } from '../../network/quietly.ts';
import { ServerAddress } from '../../network/ServerAddress.ts';
import type { SharedPrefsStorageService } from '../../storage/SharedPrefsStorageService.ts';
import { plainCode, withoutMarks } from '../../ui/controls/plainDigits.ts';
import { t } from '../../ui/texts/PttLocalizations.ts';
import type { TextKey } from '../../ui/texts/TextKey.ts';
import { AppNotifications } from '../../ui/toasts/AppNotifications.ts';
import { ApprovalWatch } from './ApprovalWatch.ts';
import { explainRefusal } from './explainRefusal.ts';
import { fieldProblems } from './fieldProblems.ts';
import { letIn } from './letIn.ts';
import { openingNotice } from './openingNotice.ts';
import { isWaiting, refusalOf } from './refusalOf.ts';
import type { ChosenServer, ServerChoice } from './ServerChoice.ts';
import { SignedInAccount } from './SignedInAccount.ts';
import {
  type FieldProblems,
  nothingTyped,
  type SignInField,
  type SignInFields,
  type SignInNotice,
  type SignInState,
  type SignInView,
} from './SignInState.ts';

export interface SignInServices {
  store: SharedPrefsStorageService;
  choice: ServerChoice;
  profiles: Pick<ServerProfileLocalDataSource, 'getAllServers'>;
  savedLogins: Pick<SavedLoginStore, 'logins' | 'save' | 'forget'>;
  login: BaseUseCase<LoginParams, AccountProfileEntity>;
  guestLogin: BaseUseCase<GuestLoginParams, AccountProfileEntity>;
  signup: BaseUseCase<SignupParams, AccountProfileEntity>;
  switchServer: BaseUseCase<SwitchServerParams, true>;
  switchAccount: BaseUseCase<SwitchAccountParams, true>;
  goTo: (path: string) => void;
}

/** What the page's address says. */
export interface SignInRequest {
  /** A server that a link leads to. */
  importCode: string | null;
  notice: string | null;
  addsAccount: boolean;
  /** A saved account that goes on as soon as its server has proven itself again. */
  accountId: string | null;
}

/** Takes a person from a server's address to their account, by whichever way that server has for them. */
export class SignInFlow {
  readonly state = new BehaviorSubject(nothingTyped);
  readonly approval = new ApprovalWatch(() => this.askWhetherApproved());

  private readonly services: SignInServices;
  private readonly request: SignInRequest;
  /** Until they choose, whoever is remembered already is remembered on, and nobody else. */
  private hasChosenToRemember = false;
  /** Counts what was begun. What comes back to an older count isn't wanted any more. */
  private run = 0;
  private underWay: Promise<unknown> = Promise.resolve();
  /** Whose session goes on once their server has proven itself again. */
  private resumes: AccountProfileEntity | null = null;

  constructor(services: SignInServices, request: SignInRequest) {
    this.services = services;
    this.request = request;
  }

  /** For a page that is really shown: what it has to tell is told once. */
  start(): void {
    const { store, choice, profiles } = this.services;
    const { importCode } = this.request;
    const { notice, hasNewPassword } = openingNotice(
      this.request.notice,
      store.getBoolValue('new_password_sent'),
    );
    choice.remember();
    const server = choice.server.value;
    const goBackTo = SignedInAccount.find(store, profiles.getAllServers());
    const view = server && !importCode ? 'signIn' : 'address';
    const accounts = this.lastAnsweredFirst();
    const [last] = accounts;
    const waits = view === 'signIn' && !goBackTo && last?.status === 'pending';
    const left = accounts.find(
      ({ id, serverId }) => CustomerAccountScope.scopeId(id, serverId) === whoLeftLast(store),
    );
    const isAbout = hasNewPassword ? (left ?? last) : waits ? last : null;
    this.patch({
      view,
      notice: notice ?? (waits ? { kind: 'info', title: t('waiting.title'), message: t('join.sent') } : null),
      goBackTo,
    });
    this.type({
      address: importCode ?? server?.address ?? '',
      email: isAbout?.loginEmail ?? '',
    });
    if (!importCode) {
      const named = storedAccounts.read(store).find(({ id }) => id === this.request.accountId);
      this.askForNewProof(named, notice);
    }
    void this.readSavedLogins();
  }

  get server(): ServerChoice['server'] {
    return this.services.choice.server;
  }

  get ways(): ServerChoice['ways'] {
    return this.services.choice.ways;
  }

  set(field: SignInField, value: string): void {
    const { [field]: _, ...problems } = this.state.value.problems;
    this.patch({ problems });
    // A messenger copies it with marks that nobody sees. A saved one keeps them: the account has that very email.
    const typed = field === 'email' ? withoutMarks(value) : value;
    // A manager's link opens nothing at a desk, and is pasted here.
    const link = field === 'address' && CustomerProfileImportParser.tryParse(ServerAddress.tidy(value));
    this.type({ [field]: link ? CustomerProfileImportParser.typed(link.value, link.source) : typed });
    // Nobody has to wait for a server whose address they mistyped.
    if (field === 'address' && this.state.value.busy) {
      this.run++;
      this.services.choice.cancel();
      this.patch({ busy: false });
    }
  }

  setRemember(remember: boolean): void {
    this.hasChosenToRemember = true;
    this.patch({ remember });
  }

  open(view: SignInView): void {
    if (this.state.value.busy) return;
    this.patch({ view, problems: {}, notice: null });
    this.moveOn();
    if (view === 'guest') void this.services.choice.lookAtTheGuestDoor();
  }

  confirmAddress(): Promise<void> {
    const before = this.server.value?.address;
    return this.attempt(fieldProblems.address(this.fields), async () => {
      const { resumes } = this;
      if (resumes?.serverId === this.services.choice.provenId) return this.letBackIn(resumes);
      this.patch({ view: 'signIn' });
      if (before !== this.fields.address) this.forgetWhoItWas();
      this.fillInSavedLogin();
      return null;
    });
  }

  signIn(): Promise<void> {
    return this.attempt(fieldProblems.signIn(this.fields), async () => {
      const failure = await this.logIn(this.fields.password);
      return failure && this.refuse(failure);
    });
  }

  /** One press signs a saved account in. */
  pick(login: SavedLogin): Promise<void> {
    this.fillIn(login);
    this.patch({ view: 'signIn' });
    return this.signIn();
  }

  activate(): Promise<void> {
    const { activationCode, newPassword } = this.fields;
    return this.attempt(fieldProblems.activate(this.fields), async () => {
      const failure = await this.logIn(newPassword, plainCode(activationCode));
      const notice = failure && this.refuse(failure);
      if (notice) return notice;
      // The code is used up: from now on the password counts.
      this.type({ password: newPassword, activationCode: '' });
      const [title, message] = [t('signIn.codeWorkedTitle'), t('signIn.codeWorked')];
      if (failure) return { kind: 'info', title, message };
      AppNotifications.instance.show(message, { title, type: 'success' });
      return null;
    });
  }

  join(): Promise<void> {
    const { name, email, newPassword } = this.fields;
    return this.attempt(fieldProblems.join(this.fields), async () => {
      const asked = await this.services.signup.execute({
        displayName: name.trim(),
        contact: email.trim(),
        password: newPassword,
        ...this.branch(),
      });
      const refused = asked.ok ? refusalOf(asked.value) : asked.failure;
      if (refused?.kind === 'SignInRefusedFailure') return this.refuse(refused, 'join.refusedTitle');
      this.type({ password: newPassword });
      // Where the server lets them wait for the manager here, they do; others come back and sign in. It also tells
      // whether a request has arrived whose answer got lost.
      const failure = await this.logIn(newPassword);
      if (!failure) return null;
      if (isWaiting(failure)) {
        this.patch({ askedToJoin: true });
        return this.refuse(failure);
      }
      if (!asked.ok) {
        const hasNotArrived = failure.kind === 'SignInRefusedFailure';
        return this.refuse(asked.failure, hasNotArrived ? 'join.refusedTitle' : undefined);
      }
      this.patch({ view: 'signIn' });
      return { kind: 'info', message: t('join.sent') };
    });
  }

  visit(): Promise<void> {
    const { guestLogin, choice } = this.services;
    const { name, guestCode } = this.fields;
    const needsCode = choice.ways.value.guestDoor?.needsCode ?? false;
    return this.attempt(fieldProblems.guest(this.fields, needsCode), async () => {
      const way = { displayName: name.trim(), guestCode: plainCode(guestCode), ...this.branch() };
      const failure = await this.enterWith(guestLogin.execute(way), 'guest');
      if (failure) void choice.lookAtTheGuestDoor();
      return failure && this.refuse(failure, 'guest.couldNotStart');
    });
  }

  /** One step back on this page. False when there is none, and the page is to be left. */
  back(): boolean {
    const { view, goBackTo } = this.state.value;
    if (view === 'waiting') this.giveUpWaiting();
    else if (view === 'address' && this.server.value) this.keepTheServer(this.server.value);
    else if (view !== 'address' && view !== 'signIn') this.open('signIn');
    else if (goBackTo && goBackTo.id !== this.resumes?.id) void this.goBack();
    else return false;
    return true;
  }

  /** Another account can sign in, in place of the one that waits for approval. */
  giveUpWaiting(): void {
    this.close();
    this.forgetWhoItWas();
    this.patch({ askedToJoin: false });
    this.open('signIn');
  }

  /** No account is added: whoever was in is in again, also when another server was chosen meanwhile. */
  async goBack(): Promise<void> {
    const { goBackTo } = this.state.value;
    if (!goBackTo) return;
    this.close();
    this.patch({ busy: true, notice: null });
    // A sign-in on its way would otherwise put its account in force afterwards.
    await this.underWay;
    if (!this.isWelcomeBack(goBackTo) && this.askForNewProof(goBackTo)) {
      this.patch({ busy: false });
      return this.confirmAddress();
    }
    const notice = await this.letBackIn(goBackTo);
    if (!notice) return;
    this.patch({ view: 'signIn', busy: false, notice });
    this.moveOn();
  }

  /** Nothing that is still under way lets anybody in any more. */
  close(): void {
    this.run++;
    this.services.choice.cancel();
    this.approval.stop();
  }

  /** Shows the address of this account's server, or of the one in use last, if that has to prove itself again. */
  private askForNewProof(account?: AccountProfileEntity, notice: SignInNotice | null = null): boolean {
    const { store, choice } = this.services;
    const server = choice.expired(account?.serverId);
    if (!server) return false;
    this.resumes = account ?? SignedInAccount.lastOn(store, server.id);
    const message = t(this.resumes ? 'address.checkAgainAndStay' : 'address.checkAgain');
    this.patch({ view: 'address', notice: notice ?? { kind: 'info', message } });
    this.type({ address: choice.addressOf(server), password: '' });
    return true;
  }

  /** A proof that has run out keeps nobody from the app that they came from, as long as the app lets them in. */
  private isWelcomeBack({ serverId }: AccountProfileEntity): boolean {
    const { store } = this.services;
    return (
      serverId === CustomerAccountScope.activeServerId(store) && !BootstrapRouteGuard.needsNewProof(store)
    );
  }

  /** Null once they are in again. */
  private async letBackIn(account: AccountProfileEntity): Promise<SignInNotice | null> {
    const problem = await SignedInAccount.goBackTo(account, this.services.store, this.services);
    if (problem) return { kind: 'error', message: problem };
    this.close();
    // Their server may have something to say first.
    this.services.goTo('/');
    return null;
  }

  private keepTheServer({ address }: ChosenServer): void {
    if (address !== this.fields.address) {
      this.set('address', address);
      this.forgetWhoItWas();
      this.fillInSavedLogin();
    }
    this.open('signIn');
  }

  /** Nothing is sent before the server has proven itself. */
  private async attempt(problems: FieldProblems, work: () => Promise<SignInNotice | null>): Promise<void> {
    if (this.state.value.busy) return;
    this.patch({ problems, notice: null });
    if (Object.keys(problems).length > 0) return this.moveOn();
    const run = ++this.run;
    this.patch({ busy: true });
    const prove = async (): Promise<SignInNotice | null> => {
      const problem = await this.services.choice.choose(this.fields.address);
      if (run !== this.run) return null;
      if (problem) {
        // What stands above a form is the server that its password goes to.
        if (this.server.value?.address !== this.fields.address) this.patch({ view: 'address' });
        return { kind: 'error', message: problem, goOnAt: 'address' };
      }
      this.type({ address: ServerAddress.tidy(this.fields.address) });
      return work();
    };
    const outcome = prove().catch(
      (error): SignInNotice => ({ kind: 'error', message: plainFailureMessage(error) }),
    );
    this.underWay = outcome;
    const notice = await outcome;
    if (run !== this.run) return;
    this.patch({ busy: false, notice });
    this.moveOn();
  }

  /** Null once the person is in. */
  private logIn(password: string, activationCode = ''): Promise<Failure | null> {
    const { login, savedLogins } = this.services;
    const { remember, fields } = this.state.value;
    const loginIdentifier = fields.email.trim();
    const way = { loginIdentifier, password, ...(activationCode && { activationCode }), ...this.branch() };
    return this.enterWith(login.execute(way), 'logged_in', () =>
      remember
        ? savedLogins.save(fields.address, loginIdentifier, password)
        : savedLogins.forget(fields.address, loginIdentifier),
    );
  }

  /** Also null when nobody wants to go in any more. */
  private async enterWith(
    signIn: Promise<Result<AccountProfileEntity>>,
    mode: 'logged_in' | 'guest',
    keep: () => unknown = () => {},
  ): Promise<Failure | null> {
    const { run } = this;
    const result = await signIn;
    if (!result.ok) return result.failure;
    const refusal = refusalOf(result.value);
    if (refusal || run !== this.run) return refusal;
    const [page] = await Promise.all([letIn(this.services.store, result.value, mode), quietly(keep)]);
    this.close();
    this.services.goTo(page);
    return null;
  }

  /** What the page says to a refusal. Whoever only has to wait for approval is shown that they wait. */
  private refuse(failure: Failure, otherwise?: TextKey): SignInNotice | null {
    if (!isWaiting(failure)) {
      const { passwordsFromWorkplace } = this.services.choice.ways.value;
      return explainRefusal(failure, { passwordsFromWorkplace, otherwise });
    }
    this.patch({ view: 'waiting' });
    this.approval.start();
    return null;
  }

  /** False when there was no answer that counts. */
  private async askWhetherApproved(): Promise<boolean> {
    const { run } = this;
    const { address, password } = this.fields;
    if ((await this.services.choice.choose(address)) || run !== this.run) return false;
    const answer = this.logIn(password);
    this.underWay = answer;
    const failure = await answer;
    if (!failure || isWaiting(failure) || run !== this.run) return true;
    if (failure.kind !== 'SignInRefusedFailure' || failure.code === 'customer_auth_too_many_attempts') {
      return false;
    }
    this.approval.stop();
    this.patch({ view: 'signIn', notice: this.refuse(failure) });
    this.moveOn();
    return true;
  }

  private async readSavedLogins(): Promise<void> {
    const { goBackTo } = this.state.value;
    const isIn = ({ address, username }: SavedLogin) =>
      this.request.addsAccount && address === goBackTo?.connectionCode && username === goBackTo.loginEmail;
    const saved = await this.services.savedLogins.logins().catch(() => []);
    // They are kept in the order in which people signed in.
    this.patch({ savedLogins: saved.filter((login) => !isIn(login)).toReversed() });
    this.fillInSavedLogin();
    this.type({});
  }

  /** Only a single one: several are there to choose from. */
  private fillInSavedLogin(): void {
    const { fields, savedLogins } = this.state.value;
    const [saved, another] = savedLogins;
    if (!saved || another || saved.address.toLowerCase() !== fields.address.toLowerCase()) return;
    if (!fields.email && !fields.password) this.fillIn(saved);
  }

  private fillIn({ address, username, password }: SavedLogin): void {
    this.type({ address, email: username, password });
    this.patch({ passwordIsFilledIn: password !== '' });
  }

  /** A password is for one account only, on one server. */
  private forgetWhoItWas(): void {
    this.hasChosenToRemember = false;
    this.type({ email: '', password: '' });
  }

  /** The accounts of the server in force. First the one for which it has answered last, be it with "wait". */
  private lastAnsweredFirst(): AccountProfileEntity[] {
    const serverId = CustomerAccountScope.activeServerId(this.services.store);
    return storedAccounts
      .read(this.services.store)
      .filter((account) => account.serverId === serverId)
      .toSorted((a, b) => Number(b.createdAt) - Number(a.createdAt));
  }

  private branch(): WhichBranch {
    return {
      serverId: this.services.choice.provenId,
      panelCode: this.services.choice.server.value?.panelCode ?? '',
      connectionCode: this.fields.address,
    };
  }

  private get fields(): SignInFields {
    return this.state.value.fields;
  }

  private moveOn(): void {
    this.patch({ steps: this.state.value.steps + 1 });
  }

  private type(typed: Partial<SignInFields>): void {
    const fields = { ...this.fields, ...typed };
    const { savedLogins, remember, ...state } = this.state.value;
    const isRemembered = savedLogins.some((login) =>
      SavedLoginStore.isFor(login, fields.address, fields.email),
    );
    this.patch({
      fields,
      passwordIsFilledIn: state.passwordIsFilledIn && fields.password !== '',
      remember: this.hasChosenToRemember ? remember : isRemembered,
    });
  }

  private patch(changes: Partial<SignInState>): void {
    this.state.next({ ...this.state.value, ...changes });
  }
}
