/*
 * Builds one registry from three hosts and checks the addresses it derives, the profile that a
 * selector leads to and the origin that a typed domain opens. A selector may be a short word, a
 * host or a whole address. The last table judges addresses by their form alone, for hosts that the
 * registry was not given.
 */
import { describe, expect, it } from 'vitest';
import { EndpointArgumentError, endpointRegistry } from './AppEndpointRegistry.ts';

/**
 * The port belongs to the panel's host: the same host without it is refused as a selector below.
 */
const registry = endpointRegistry({
  panelHost: 'corvane.localhost:8443',
  stagingHost: 'staging.example.org',
  legacyCustomerDomain: 'old.example.org',
});

const unknown = 'Unsupported Corvane endpoint profile.';
const legacy = 'Legacy customer domains are not allowed.';

/**
 * Turns a refusal into a value that a table can compare. Other errors are thrown on, so that they
 * cannot pass for a refusal, and "accepted" equals none of the expected messages, so a missing
 * error fails the test as well.
 */
function messageOf(run: () => unknown): string {
  try {
    run();
  } catch (error) {
    if (error instanceof EndpointArgumentError) return error.message;
    throw error;
  }
  return 'accepted';
}

describe('AppEndpointRegistry', () => {
  it('derives every address of a panel from its host and port', () => {
    expect(registry.resolveCurrent()).toEqual({
      profile: 'panel',
      name: 'panel',
      displayName: 'Corvane Panel',
      publicPanelOrigin: 'https://corvane.localhost:8443',
      customerApiBaseUrl: 'https://corvane.localhost:8443/api/customer/v1',
      rtcSignalingUrl: 'wss://corvane.localhost:8443/rtc/signaling',
    });
  });

  // Case, outer spaces and one slash at the end do not count, so " PROD/ " is the panel. The local
  // mock is found with its port 8080 or without a port.
  it.each([
    [' PROD/ ', 'panel'],
    ['corvane.localhost:8443', 'panel'],
    ['https://corvane.localhost:8443/api/customer/v1/', 'panel'],
    ['wss://corvane.localhost:8443/rtc/signaling', 'panel'],
    ['https://staging.example.org/api/customer', 'staging'],
    ['stage', 'staging'],
    ['127.0.0.1', 'localMock'],
    ['localhost:8080', 'localMock'],
    ['ws://127.0.0.1:8080/rtc/signaling', 'localMock'],
  ])('finds the profile that "%s" names', (selector, profile) => {
    expect(registry.configFor(selector).profile).toBe(profile);
    expect(registry.isLocalMockSelector(selector)).toBe(profile === 'localMock');
  });

  // Only one slash at the end is forgiven. The legacy domain takes in its subdomains, but only
  // from a dot on: "cold.example.org" ends in the same letters and is merely unknown.
  it.each([
    ['panel//', unknown],
    ['corvane.localhost', unknown],
    ['http://a.old.example.org/x', legacy],
    ['OLD.example.org', legacy],
    ['cold.example.org', unknown],
  ])('refuses the selector "%s"', (selector, message) => {
    expect(messageOf(() => registry.configFor(selector))).toBe(message);
    // Where configFor throws, this one answers false, also for legacy domains.
    expect(registry.isLocalMockSelector(selector)).toBe(false);
  });

  it.each([
    ['staging', 'https://staging.example.org'],
    ['Team.Example.ORG', 'https://team.example.org'],
    ['https://team.example.org:9000/', 'https://team.example.org:9000'],
    ['https://localhost', 'http://localhost:8080'],
  ])('opens "%s" at its origin', (typed, origin) => {
    expect(registry.publicCustomerOriginFor(typed)).toBe(origin);
    expect(registry.publicCustomerConfigUriFor(typed)).toBe(`${origin}/api/customer/v1/config`);
    expect(registry.publicBootstrapManifestUriFor(typed)).toBe(
      `${origin}/.well-known/corvane/customer-bootstrap.json`,
    );
  });

  // The legacy domain is recognised before the scheme and the path are judged: with http or with
  // "/panel" behind it, the message is still the legacy one. Even a bare question mark is more
  // than a domain.
  it.each([
    ['  ', 'Customer domain is required.'],
    ['https:///team', 'Unsupported customer domain.'],
    ['team example', 'Unsupported customer domain.'],
    ['http://team.example.org', 'Customer domains must use HTTPS.'],
    ['http://a.old.example.org', legacy],
    ['old.example.org/panel', legacy],
    ['team.example.org/panel', 'Enter the customer domain only.'],
    ['team.example.org?', 'Enter the customer domain only.'],
  ])('refuses the domain "%s"', (typed, message) => {
    expect(messageOf(() => registry.publicCustomerOriginFor(typed))).toBe(message);
  });

  it.each([
    ['https://a.example/api/customer/v1', 'wss://a.example/rtc/signaling', true, true],
    ['http://localhost:8080/api/customer/v1', 'ws://127.0.0.1:8080/rtc/signaling', false, true],
    ['http://a.example/api/customer/v1', 'ws://a.example/rtc/signaling', false, false],
    ['https://a.example/x/api/customer', 'wss://a.example/rtc/signaling/x', false, false],
    ['https:/api/customer', 'wss:/rtc/signaling', false, false],
  ])('judges %s and %s by their form', (api, signalling, allowed, allowedWithLoopback) => {
    expect(registry.isStructurallyAllowedCustomerApiBaseUrl(api)).toBe(allowed);
    expect(registry.isStructurallyAllowedRtcSignalingUrl(signalling)).toBe(allowed);
    expect(registry.isStructurallyAllowedCustomerApiBaseUrl(api, true)).toBe(allowedWithLoopback);
    expect(registry.isStructurallyAllowedRtcSignalingUrl(signalling, true)).toBe(allowedWithLoopback);
  });
});
