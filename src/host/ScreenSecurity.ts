import { screenSecurityChannel } from './channels/screenSecurityChannel.ts';

/** Keeps the screen out of captures for as long as any screen asks for it. Only a phone can. */
export class ScreenSecurity {
  static readonly instance = new ScreenSecurity();

  private readonly requesters = new Set<string>();
  private isSecure = false;

  request(key: string, wanted: boolean): void {
    if (wanted) this.requesters.add(key);
    else this.requesters.delete(key);
    const secure = this.requesters.size > 0;
    if (secure === this.isSecure) return;
    this.isSecure = secure;
    void screenSecurityChannel.setSecure(secure);
  }

  release(key: string): void {
    this.request(key, false);
  }
}
