import type { AppEndpointConfig } from '../../network/AppEndpointRegistry.ts';
import { AppEndpointRegistry, EndpointArgumentError } from '../../network/AppEndpointRegistry.ts';
import type { SharedPrefsStorageService } from '../../storage/SharedPrefsStorageService.ts';
import { BootstrapRouteGuard } from '../BootstrapRouteGuard.ts';
import { CustomerBootstrapTrustException } from '../trust/CustomerBootstrapTrustException.ts';

type Store = SharedPrefsStorageService;

/** Where the customer's server is right now. Asked anew for each request: servers change, and trust runs out. */
export const ActiveCustomerEndpoint = {
  trustedCustomerApiBaseUrl: (store: Store): string | null => trusted(store, 'active_base_url'),

  trustedRtcSignalingUrl: (store: Store): string | null => trusted(store, 'active_socket_url'),

  /**
   * For every request that carries a token or what a person wrote: it goes to the server that proved itself, or
   * nowhere. Throws a CustomerBootstrapTrustException "trusted_customer_bootstrap_required".
   */
  requireTrustedCustomerApiBaseUrl(store: Store): string {
    const base = ActiveCustomerEndpoint.trustedCustomerApiBaseUrl(store);
    if (!base) throw new CustomerBootstrapTrustException('trusted_customer_bootstrap_required');
    return base;
  },

  /** For what anybody may ask: without a trusted server, a built-in one answers. */
  customerApiBaseUrl: (store: Store): string =>
    ActiveCustomerEndpoint.trustedCustomerApiBaseUrl(store) ?? builtIn(store).customerApiBaseUrl,

  publicPanelOrigin: (store: Store): string => builtIn(store).publicPanelOrigin,
};

function trusted(store: Store, key: 'active_base_url' | 'active_socket_url'): string | null {
  if (!BootstrapRouteGuard.hasTrustedActiveBootstrap(store)) return null;
  return store.getStringValue(key)?.trim().replace(/\/$/, '') ?? null;
}

function builtIn(store: Store): AppEndpointConfig {
  try {
    return AppEndpointRegistry.configFor(store.getStringValue('active_base_url') ?? '');
  } catch (error) {
    if (!(error instanceof EndpointArgumentError)) throw error;
    return AppEndpointRegistry.resolveCurrent();
  }
}
