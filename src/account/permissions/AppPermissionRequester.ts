/*
 * Finds out whether the location may be used, and asks for it where a question can still help.
 * Both ways in start from the platform's status, which `outcomeOf` reduces to three outcomes. The
 * number of refusals is kept in the store, so it outlasts this object.
 */
import type { PermissionStatus } from '../../host/channels/permissionsChannel.ts';
import type { SharedPrefsStorageService } from '../../storage/SharedPrefsStorageService.ts';
import { PlatformPermissions } from './PlatformPermissions.ts';

/** `needsSettings`: asking again is pointless. */
export type AppPermissionOutcome = 'granted' | 'denied' | 'needsSettings';

type Gateway = Pick<typeof PlatformPermissions, 'status' | 'request'>;

const refusalsKey = 'permission_refusals_location';
/**
 * The first refusal makes the count 1, which gives `denied` and leaves one more question. The
 * second makes it 2, which gives `needsSettings`, as does any later request that finds the status
 * still `denied`.
 */
const mostRefusals = 1;

/** Asks for the location, and remembers refusals: whoever said no twice is not asked a third time. */
export class AppPermissionRequester {
  private readonly store: SharedPrefsStorageService;
  private readonly platform: Gateway;

  constructor(store: SharedPrefsStorageService, platform: Gateway = PlatformPermissions) {
    this.store = store;
    this.platform = platform;
  }

  get refusalCount(): number {
    return this.store.getIntValue(refusalsKey);
  }

  forgetRefusals(): Promise<void> {
    return this.store.setIntValue(refusalsKey, 0);
  }

  /** Without asking the person. */
  async check(): Promise<AppPermissionOutcome> {
    const outcome = outcomeOf(await this.platform.status('location'));
    // Starts the count afresh, so that someone who later withdraws the permission can be asked
    // again.
    if (outcome === 'granted') await this.forgetRefusals();
    return outcome;
  }

  /** Asks the person, where that can still help. */
  async request(): Promise<AppPermissionOutcome> {
    const known = outcomeOf(await this.platform.status('location'));
    if (known !== 'denied') return known;
    if (this.refusalCount > mostRefusals) return 'needsSettings';

    const outcome = outcomeOf(await this.platform.request('location'));
    if (outcome === 'granted') await this.forgetRefusals();
    // A refusal that the platform itself calls final isn't counted: its status says so from then
    // on.
    if (outcome !== 'denied') return outcome;
    await this.store.setIntValue(refusalsKey, this.refusalCount + 1);
    return this.refusalCount > mostRefusals ? 'needsSettings' : 'denied';
  }
}

/**
 * A limited grant is enough. Any status not named here counts as `denied`, which means that asking
 * is still possible.
 */
function outcomeOf(status: PermissionStatus): AppPermissionOutcome {
  if (status === 'granted' || status === 'limited') return 'granted';
  return status === 'permanentlyDenied' || status === 'restricted' ? 'needsSettings' : 'denied';
}
