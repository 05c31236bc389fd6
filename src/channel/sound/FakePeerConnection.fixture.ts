/** For tests: it knows the addresses that Chromium 156 takes, and throws at others as Chromium does. */
export class FakePeerConnection {
  constructor(configuration: RTCConfiguration = {}) {
    this.setConfiguration(configuration);
  }

  setConfiguration({ iceServers = [] }: RTCConfiguration): void {
    for (const { urls, username, credential } of iceServers) {
      for (const url of [urls].flat()) {
        const isTurn = /^turns?:[\w.-]+(:\d+)?(\?transport=(udp|tcp))?$/.test(url);
        if (!isTurn && !/^stuns?:[\w.-]+(:\d+)?$/.test(url)) throw new DOMException(url, 'SyntaxError');
        if (isTurn && !(username && credential)) throw new DOMException(url, 'InvalidAccessError');
      }
    }
  }

  close(): void {}
}
