/** How a call for help that began on a headset reaches the screens and the channel. */
export interface SosHooks {
  isInFront(): boolean;
  isOnAnSosScreen(): boolean;
  openCountdown(): void;
  closeCountdown(): void;
  sendSos(): void;
  openSosSpeak(): void;
  isOnSosSpeak(): boolean;
  endSosAndLeave(): void;
  showOwnSosNotice(): void;
  clearOwnSosNotice(): void;
}

/** Calls for help by a headset's button, without a look at the screen. Not there yet: no button does. */
export class SosFromTheHeadset {
  static readonly instance = new SosFromTheHeadset();

  hooks: SosHooks | null = null;
  readonly counting: boolean = false;

  async raise(): Promise<void> {}

  /** Whether there was a countdown to stop. */
  async cancelIfCounting(): Promise<boolean> {
    return false;
  }

  /** Whether there was a call for help to end. */
  async endIfInProgress(): Promise<boolean> {
    return false;
  }

  appCameBack(): void {}
}
