import { BehaviorSubject, filter, skip } from 'rxjs';
import { CustomerAccountScope } from '../account/CustomerAccountScope.ts';
import { AccountRepositoryException } from '../account/contract/AccountRepositoryException.ts';
import { MyAccount } from '../account/profile/MyAccount.ts';
import { CustomerAuthRemoteDataSource } from '../account/session/CustomerAuthRemoteDataSource.ts';
import type { AccountVisit } from '../account/visit/AccountVisit.ts';
import { perVisit } from '../account/visit/perVisit.ts';
import { LiveStateService } from '../channel/live/LiveStateService.ts';
import { readObject, readText } from '../host/readers.ts';
import type { ConversationId } from '../messages/ConversationId.ts';
import { InFlight } from '../network/InFlight.ts';
import { getIt } from '../services.ts';
import { prefs } from '../storage/SharedPrefsStorageService.ts';
import { GroupChats } from './GroupChats.ts';
import { isInReach } from './requests/isInReach.ts';
import { storedJson } from './storedJson.ts';

type Shared = Extract<ConversationId, { scope: 'team' | 'branch' }>;
type Scope = Shared['scope'];

const keyFor = (scopeId: string) => CustomerAccountScope.scopedKey('chat_team_and_branch', scopeId);

/**
 * Which team and which branch the person belongs to. A request says only "the team", which is another one after a
 * move. So what is written for one carries its name, and goes out only while that is still theirs.
 */
export class TeamAndBranch {
  static readonly of = perVisit((visit) => new TeamAndBranch(visit));

  /** As the server named them last; empty where it never did. */
  readonly names: BehaviorSubject<Readonly<Record<Scope, string>>>;
  private readonly visit: AccountVisit;
  /** Those that were named since anything may have changed unheard. */
  private readonly certain = new Set<Scope>();
  private readonly asking = new InFlight<boolean>();
  private readonly ends = { team: new AbortController(), branch: new AbortController() };

  private constructor(visit: AccountVisit) {
    this.visit = visit;
    const stored = readObject(storedJson(keyFor(visit.scopeId)));
    const name = (scope: Scope) => readText(stored?.[scope]) ?? '';
    this.names = new BehaviorSubject({ team: name('team'), branch: name('branch') });
    const { standing, teamNamed } = MyAccount.instance;
    const { branch } = GroupChats.of(visit);
    visit.add(standing.subscribe(({ team }) => this.heard('team', team)));
    visit.add(branch.subscribe((look) => this.heard('branch', look?.name ?? '')));
    visit.add(teamNamed.subscribe(() => this.certain.add('team')));
    visit.add(branch.pipe(skip(1)).subscribe(() => this.certain.add('branch')));
    const mayHaveChanged = () => this.certain.clear();
    visit.add(
      isInReach(visit)
        .pipe(filter((is) => !is))
        .subscribe(mayHaveChanged),
    );
    if (!getIt.has(LiveStateService)) return;
    const news = getIt
      .get(LiveStateService)
      .changes.pipe(filter(({ action }) => action === 'accountUpdated' || action === 'refillNeeded'));
    visit.add(news.subscribe(mayHaveChanged));
  }

  conversation(scope: Scope): Shared {
    const name = this.names.value[scope];
    return name ? { scope, name } : { scope };
  }

  /** `unsure` where the server can't be asked just now. Only one with a name can be another's. */
  async isTheirs(conversation: ConversationId): Promise<'yes' | 'no' | 'unsure'> {
    if (!('name' in conversation) || !conversation.name) return 'yes';
    const { scope, name } = conversation;
    if (!this.certain.has(scope) && !(await this.asking.share(scope, () => this.ask(scope)))) return 'unsure';
    return name === this.names.value[scope] ? 'yes' : 'no';
  }

  /** Ends with the person's time there: what takes long must not arrive at the next one. Other conversations stay. */
  untilTheyLeave(conversation: ConversationId): AbortSignal | undefined {
    if (conversation.scope !== 'team' && conversation.scope !== 'branch') return undefined;
    const { scope, name } = conversation;
    return name && name !== this.names.value[scope] ? AbortSignal.abort() : this.ends[scope].signal;
  }

  private heard(scope: Scope, told: string): void {
    const name = told.trim();
    const before = this.names.value[scope];
    if (!name || name === before) return;
    this.names.next({ ...this.names.value, [scope]: name });
    const stored = JSON.stringify(this.names.value);
    void prefs().setStringValue(keyFor(this.visit.scopeId), stored);
    if (!before) return;
    this.ends[scope].abort();
    this.ends[scope] = new AbortController();
  }

  /** Whether there was an answer. One that names none leaves it at the name that is known. */
  private async ask(scope: Scope): Promise<boolean> {
    const isAnswered = await (scope === 'team' ? askForTheTeam() : GroupChats.of(this.visit).askAnew());
    if (isAnswered) this.certain.add(scope);
    return isAnswered;
  }
}

/** It comes with the channels. */
async function askForTheTeam(): Promise<boolean> {
  try {
    await getIt.get(CustomerAuthRemoteDataSource).listChannels();
    return true;
  } catch (error) {
    return error instanceof AccountRepositoryException && error.means.holds !== 'forNow';
  }
}
