/*
 * Decides whether a feature may be used, from the bootstrap config that was stored last, its age
 * and whether the app points at the local mock. `fromPrefs` gathers these, `fromStoredJson` copes
 * with text that is absent or unreadable, and `fromBootstrap` takes a parsed config; all end in
 * the same private constructor. `decision` then weighs the policy in a fixed order, and `allows`
 * and `decisionForChannel` build on it. A snapshot does not notice later writes to the store.
 */
import { Counter } from '../../Counter.ts';
import { ago } from '../../host/ago.ts';
import { AppEndpointRegistry } from '../../network/AppEndpointRegistry.ts';
import { parseIsoDate } from '../../network/isoDate.ts';
import type { SharedPrefsStorageService } from '../../storage/SharedPrefsStorageService.ts';
import type { CustomerBootstrapConfigModel } from '../contract/CustomerBootstrapConfigModel.ts';
import type { CustomerChannelPermissionModel } from '../contract/CustomerChannelListResponseModel.ts';
import { ServerProfileLocalDataSource } from '../servers/ServerProfileLocalDataSource.ts';
import { type CustomerFeature, customerFeatures } from './customerFeatures.ts';
import { configIn } from './lastConfig.ts';

export interface CustomerFeatureDecision {
  readonly allowed: boolean;
  /** For the logs and for `whyAFeatureIsRefused`. */
  readonly reason: string;
}

/**
 * Absent and unreadable configs both have empty flags, so `isMalformed` is what tells them apart.
 * A `savedAt` of null means an unknown age and counts as expired, except on the mock.
 */
interface StoredPolicy {
  featureFlags: Readonly<Record<string, boolean>>;
  savedAt: Date | null;
  isMalformed: boolean;
  /** The app runs against a server on the developer's own machine, where everything is allowed. */
  isLocalMock: boolean;
}

const goodFor = 14 * 24 * 60 * 60_000;

const allowed: CustomerFeatureDecision = { allowed: true, reason: 'allowed' };
const refused = (reason: string): CustomerFeatureDecision => ({ allowed: false, reason });

/** Which features the organisation had switched on when it was last asked. Made anew for each decision. */
export class CustomerFeaturePolicySnapshot {
  /** Counts how often the account in force was told its policy. */
  static readonly changes = new Counter();

  private readonly policy: StoredPolicy;
  private readonly isForHelp: boolean;

  private constructor(policy: StoredPolicy, isForHelp = false) {
    this.policy = policy;
    this.isForHelp = isForHelp;
  }

  /** Nobody is kept from calling for help by what the app has yet to hear, or heard long ago. The service knows better. */
  get forHelp(): CustomerFeaturePolicySnapshot {
    // A copy, so the snapshot it came from stays strict. It lifts only the refusals for a
    // malformed, missing or stale policy: if a fresh one says `sos: false`, the answer is still
    // `sos_disabled`.
    return new CustomerFeaturePolicySnapshot(this.policy, true);
  }

  static fromPrefs(store: SharedPrefsStorageService): CustomerFeaturePolicySnapshot {
    return CustomerFeaturePolicySnapshot.fromStoredJson(
      store.getStringValue('customer_bootstrap_config'),
      store.getStringValue('customer_bootstrap_config_cached_at'),
      isPointedAtTheLocalMock(store),
    );
  }

  static fromStoredJson(
    config: string | null,
    savedAtText: string | null,
    isLocalMock = false,
  ): CustomerFeaturePolicySnapshot {
    const savedAt = parseIsoDate(savedAtText ?? '');
    const nothing = { featureFlags: {}, savedAt, isLocalMock };
    // Blank text is no error but a policy not yet heard, and ends as `missing_feature_policy`.
    if (!config?.trim()) return new CustomerFeaturePolicySnapshot({ ...nothing, isMalformed: false });
    try {
      // Inside the `try` because `configIn` throws on text that it cannot use. Whether the
      // preferences point at the mock is kept in the `catch`, so a torn config does not lock the
      // mock.
      return CustomerFeaturePolicySnapshot.fromBootstrap(configIn(config), savedAt, isLocalMock);
    } catch {
      return new CustomerFeaturePolicySnapshot({ ...nothing, isMalformed: true });
    }
  }

  static fromBootstrap(
    { featureFlags, rtcSignalingUrl }: CustomerBootstrapConfigModel,
    savedAt: Date | null,
    isLocalMock = false,
  ): CustomerFeaturePolicySnapshot {
    // The config itself can also reveal the mock. This can add to what the caller found but not
    // take it back.
    const namesTheMock = AppEndpointRegistry.isLocalMockSelector(rtcSignalingUrl);
    return new CustomerFeaturePolicySnapshot({
      featureFlags,
      savedAt,
      isMalformed: false,
      isLocalMock: isLocalMock || namesTheMock,
    });
  }

  get hasPayload(): boolean {
    return Object.keys(this.policy.featureFlags).length > 0;
  }

  get isExpired(): boolean {
    const { isLocalMock, savedAt } = this.policy;
    // Strictly more than `goodFor`, so a policy that is exactly 14 days old still holds.
    return !isLocalMock && (savedAt === null || ago(savedAt) > goodFor);
  }

  decision(feature: CustomerFeature): CustomerFeatureDecision {
    const { isLocalMock, isMalformed, featureFlags } = this.policy;
    const { wireKey } = customerFeatures[feature];
    const isUnknown = isMalformed || !this.hasPayload || this.isExpired;
    if (isLocalMock || (isUnknown && this.isForHelp)) return allowed;
    // Must come before the check for a payload: a malformed policy has no flags either and would
    // otherwise be reported as missing.
    if (isMalformed) return refused('malformed_feature_policy');
    if (!this.hasPayload) return refused('missing_feature_policy');
    if (this.isExpired) return refused('stale_feature_policy');
    // A flag that is absent refuses just like one that is false, so a feature unknown to the
    // server stays off.
    return featureFlags[wireKey] ? allowed : refused(`${wireKey}_disabled`);
  }

  allows(feature: CustomerFeature): boolean {
    return this.decision(feature).allowed;
  }

  /** In so many words. For what nobody loses because a policy is missing or old. */
  isSwitchedOff(feature: CustomerFeature): boolean {
    const { isLocalMock, featureFlags } = this.policy;
    // Needs a literal `false` and ignores the age. For a flag that is absent `decision` refuses,
    // while this says no; a `false` in an expired policy still counts.
    return !isLocalMock && featureFlags[customerFeatures[feature].wireKey] === false;
  }

  decisionForChannel(
    feature: CustomerFeature,
    permissions: CustomerChannelPermissionModel,
  ): CustomerFeatureDecision {
    const decision = this.decision(feature);
    const { wireKey, needs } = customerFeatures[feature];
    // A refusal for the account keeps its own reason, and the channel is asked only after a yes.
    // That holds for the mock and for `forHelp` too: both can still fail on a channel's
    // permission. A feature with no needs passes, as `every` is true for an empty list.
    if (!decision.allowed || needs.every((need) => permissions[need])) return decision;
    return refused(`${wireKey}_permission_denied`);
  }
}

/** By its address or its id. A customer may well be called "Local". */
function isPointedAtTheLocalMock(store: SharedPrefsStorageService): boolean {
  const serverId = store.getStringValue('active_server_id')?.trim();
  // Undefined when the active id matches no saved server; the two addresses stored on their own
  // are then what is left to judge by, along with the id.
  const server = new ServerProfileLocalDataSource(store).getAllServers().find(({ id }) => id === serverId);
  const addresses = [
    store.getStringValue('active_base_url'),
    store.getStringValue('active_socket_url'),
    server?.baseUrl,
    server?.socketUrl,
  ];
  return (
    serverId === 'endpoint-profile-local_mock' ||
    serverId === 'local_mock' ||
    addresses.some((address) => AppEndpointRegistry.isLocalMockSelector(address ?? ''))
  );
}
