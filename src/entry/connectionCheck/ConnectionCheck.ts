/*
 * Finds the host behind a typed address, then tries the bootstrap manifest, the customer config
 * and the relay port, one after another. Each attempt becomes a `CheckStep` with its result, a
 * text and the time it took; `whatItMeans` draws one summary from them. Network failures end up in
 * the report, while an abort and unexpected errors are thrown to the caller.
 */
import { AxiosError, isAxiosError } from 'axios';
import { PanelCodeResolver } from '../../account/servers/PanelCodeResolver.ts';
import { hostFor, panelCodeProblem } from '../../account/servers/typedServer.ts';
import { portProbeChannel } from '../../host/channels/portProbeChannel.ts';
import { AppEndpointRegistry, EndpointArgumentError } from '../../network/AppEndpointRegistry.ts';
import { DeviceNetwork } from '../../network/DeviceNetwork.ts';
import { DeviceProxy } from '../../network/DeviceProxy.ts';
import { plainClient } from '../../network/plainClient.ts';
import { ServerAddress } from '../../network/ServerAddress.ts';
import { notTheServer } from '../../network/ServerAnswer.ts';
import { t } from '../../ui/texts/PttLocalizations.ts';

export type Reached = 'yes' | 'no' | 'notTried';

export interface CheckStep {
  readonly what: string;
  readonly reached: Reached;
  readonly detail: string;
  /** In milliseconds; null for what was not tried. */
  readonly took: number | null;
}

export interface ConnectionReport {
  /** Null when the phone has none, undefined where that can't be known. */
  readonly proxy: string | null | undefined;
  readonly network: string | null;
  readonly steps: readonly CheckStep[];
  readonly summary: string;
}

/**
 * A step that was not tried doesn't count against the server: yes, yes, notTried gives true, while
 * yes, no, yes gives false.
 */
export const ConnectionReport = {
  everythingReached: ({ steps }: ConnectionReport): boolean => steps.every(({ reached }) => reached !== 'no'),
};

/** TURN over TLS. */
const relayPort = 5349;
/**
 * In milliseconds, and for each step by itself. As the steps run in turn, three that time out take
 * about 24 seconds, besides the lookup of the code.
 */
const patience = 8000;

/** Tries the three things that the app needs of a server, and says in plain words what came of it. */
export const ConnectionCheck = {
  /** A server that can't be reached is a result, not a failure. */
  async run(address: string, signal: AbortSignal): Promise<ConnectionReport> {
    // Gathered first, because every report carries it, also those that end early.
    const way = { proxy: await DeviceProxy.describe(), network: DeviceNetwork.describe() };
    const typed = ServerAddress.tidy(address);
    const lookUp = begin(t('check.step.code'));
    const panelCodes = new PanelCodeResolver(plainClient());
    let host = '';
    try {
      // An empty address skips the lookup and leaves `host` empty.
      host = typed && (await hostFor(typed, panelCodes));
    } catch (error) {
      // A failed lookup is the only step in its report, as there is no host to try. One that
      // succeeds isn't listed at all.
      return { ...way, steps: [lookUp('no', t('check.noServer'))], summary: panelCodeProblem(error) };
    }
    // `hostFor` isn't given the signal, so an abort during the lookup is noticed only here.
    signal.throwIfAborted();
    const urls = urlsOf(host);
    if (!urls) return { ...way, steps: [], summary: t('check.means.typeTheAddress') };
    // The elements are awaited in order, so the second request starts when the first is over and
    // their times don't mix.
    const steps = [
      await ask(t('check.step.details'), urls.manifest, signal),
      await ask(t('check.step.signIn'), urls.config, signal),
    ];
    // Needed although `ask` passes the signal on: axios reports an abort as an error of its own
    // kind, which `ask` turns into a 'no'. Without this line a cancelled check would go on to the
    // relay and return a report of failures.
    signal.throwIfAborted();
    // `hostname` leaves out the port, as the relay has its own, but keeps the brackets of an IPv6
    // address. The probe gets the bare form: `[::1]` becomes `::1`.
    steps.push(await relay(new URL(urls.manifest).hostname.replace(/^\[|\]$/g, '')));
    return { ...way, steps, summary: ConnectionCheck.whatItMeans(steps, way.proxy) };
  },

  // Steps are recognised by their translated texts, so `steps` must have been made in the language
  // now in use. The order of the cases counts: the relay is looked at only once the server itself
  // has answered. With no for the details, yes for the sign-in and no for the relay, the result is
  // `noRelay`, since one answer of the two is enough.
  whatItMeans(steps: readonly CheckStep[], proxy: ConnectionReport['proxy']): string {
    const relayStep = steps.find(({ what }) => what === t('check.step.relay'));
    if (!steps.some((step) => step !== relayStep && step.reached === 'yes')) {
      if (steps.some(({ detail }) => detail === t('check.anotherAnswered'))) return t('check.means.another');
      return proxy ? t('check.means.nothingThrough', { proxy }) : t('check.means.nothing');
    }
    if (relayStep?.reached === 'no') return t('check.means.noRelay');
    // Covers a relay that was not tried as well as a list without a relay step.
    if (relayStep?.reached !== 'yes') return t('check.means.relayUnknown');
    return proxy ? t('check.means.everythingThrough', { proxy }) : t('check.means.everything');
  },
};

function urlsOf(host: string): { manifest: string; config: string } | null {
  try {
    return {
      manifest: AppEndpointRegistry.publicBootstrapManifestUriFor(host),
      config: AppEndpointRegistry.publicCustomerConfigUriFor(host),
    };
  } catch (error) {
    // Only an address that the registry rejects becomes null, which `run` answers with a request
    // to type the address. Other errors are passed on.
    if (error instanceof EndpointArgumentError) return null;
    throw error;
  }
}

/** An answer of any status shows that the way is open, but for a page in the server's place. */
async function ask(what: string, url: string, signal: AbortSignal): Promise<CheckStep> {
  const done = begin(what);
  try {
    await plainClient().get(url, {
      timeout: patience,
      corvane_skip_retry: true,
      // By default axios rejects a status such as 404 or 500, and the step would then count as not
      // reached.
      validateStatus: () => true,
      signal,
    });
    return done('yes', t('check.answered'));
  } catch (error) {
    if (!isAxiosError(error)) throw error;
    return done('no', whyNot(error));
  }
}

/** A page is not told of a refused certificate: to it, that is a connection that failed. */
function whyNot({ code }: AxiosError): string {
  // axios uses either code for a timeout, depending on its settings.
  if (code === AxiosError.ECONNABORTED || code === AxiosError.ETIMEDOUT) return t('check.tookTooLong');
  if (code === notTheServer) return t('check.anotherAnswered');
  return t(code === AxiosError.ERR_NETWORK ? 'check.nothingAnswered' : 'check.didNotAnswer');
}

async function relay(host: string): Promise<CheckStep> {
  const what = t('check.step.relay');
  const done = begin(what);
  switch (await portProbeChannel.connect(host, relayPort, patience)) {
    case 'connected':
      return done('yes', t('check.answered'));
    case 'failed':
      return done('no', t('check.nothingAnswered'));
    case 'timeout':
      return done('no', t('check.tookTooLong'));
    case undefined:
      // Built by hand rather than with `done`, which would report a time for something that was
      // not tried.
      return { what, reached: 'notTried', detail: t('check.notTried'), took: null };
  }
}

/**
 * The clock starts with this call, so it belongs right before the attempt. Begun at 1200 and
 * finished at 1450, a step has `took` 250.
 */
function begin(what: string): (reached: Reached, detail: string) => CheckStep {
  const start = performance.now();
  return (reached, detail) => ({ what, reached, detail, took: performance.now() - start });
}
