import { hostLink, whatItSaid } from '../HostLink.ts';

const outcomes = ['connected', 'failed', 'timeout'] as const;
export type PortProbe = (typeof outcomes)[number];

export const portProbeChannel = {
  /** Whether a plain TCP connection opens. Undefined where it can't be tried, as in a browser. */
  async connect(host: string, port: number, timeoutMs: number): Promise<PortProbe | undefined> {
    const answer = whatItSaid(
      await hostLink.call('corvane/port_probe', 'connect', { host, port, timeoutMs }, timeoutMs + 2000),
    );
    return outcomes.find((outcome) => outcome === answer);
  },
};
