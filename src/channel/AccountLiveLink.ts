/**
 * The account's own line to the voice service, over which the server's news come while no channel is open. Not
 * there yet: nothing comes then.
 */
export class AccountLiveLink {
  static readonly instance = new AccountLiveLink();

  start(_signedIn?: () => Promise<boolean>): void {}

  stop(): void {}

  /** A channel's connection carries the news from now on. */
  yieldToChannelSocket(): void {}

  takeOverFromChannelSocket(): void {}
}
