import { askTheServer } from '../../account/requests/askTheServer.ts';
import { LivingWindow } from '../../host/LivingWindow.ts';
import { readObject } from '../../host/readers.ts';
import { quietly } from '../../network/quietly.ts';
import { bodyOfSuccess } from '../../network/ServerAnswer.ts';
import { prefs, type SharedPrefsStorageService } from '../../storage/SharedPrefsStorageService.ts';

/** A supporter who wants to look at the app asks for it in the server's answers. */
interface LiveDebug {
  heardFromPresence(request: unknown): unknown;
  stop(reason: string): Promise<unknown>;
}

const saysEvery = 30_000;

/** Tells the server whether the person looks at the app, and on which channel they are. */
export class PresenceHeartbeat {
  static readonly instance = new PresenceHeartbeat();

  liveDebug: LiveDebug | null = null;

  private channel = '';
  private timer: ReturnType<typeof setInterval> | undefined;
  private saying: Promise<void> | null = null;
  /** There was something to say since the latest report went out. */
  private isDue = false;

  /** Of the channel, as the server is told it; empty for none. */
  get channelId(): string {
    return this.channel;
  }

  onScreen(): void {
    if (this.timer !== undefined) return;
    this.timer = setInterval(() => void this.say(), saysEvery);
    void this.say();
  }

  offScreen(): void {
    this.stopTheTimer();
    void this.say();
  }

  /** Empty for no channel. */
  standingOn(channel: string): void {
    if (channel.trim() === this.channel) return;
    this.channel = channel.trim();
    if (this.timer !== undefined) void this.say();
  }

  /** The person signs out, or makes way for another. */
  async stop(): Promise<void> {
    this.stopTheTimer();
    // In the other window they stay signed in, and whoever supports them goes on looking.
    if (LivingWindow.instance.goesOnElsewhere) return;
    await quietly(() => this.liveDebug?.stop('signed_out'));
    await this.say();
  }

  /** For the page that runs in the app's place while it is away. */
  static async sayAway(store: SharedPrefsStorageService): Promise<void> {
    await quietly(() => report(store, { on_screen: false }));
  }

  private stopTheTimer(): void {
    clearInterval(this.timer);
    this.timer = undefined;
  }

  /** One at a time. What happens meanwhile is told right after, and so the server never keeps what was. */
  private say(): Promise<void> {
    this.isDue = true;
    this.saying ??= this.sayWhatIsDue();
    return this.saying;
  }

  private async sayWhatIsDue(): Promise<void> {
    while (this.isDue) {
      this.isDue = false;
      const on_screen = this.timer !== undefined;
      const body = { on_screen, on_channel: on_screen ? this.channel : '' };
      await quietly(async () => {
        const data = readObject((await report(prefs(), body))?.data);
        if (data && 'debug' in data) this.liveDebug?.heardFromPresence(data.debug);
      });
    }
    this.saying = null;
  }
}

/** Null when the server didn't take it, or nobody is signed in. */
async function report(store: SharedPrefsStorageService, body: { on_screen: boolean; on_channel?: string }) {
  // The last report goes out while the page is being closed, or the person signs out: no time to renew a session.
  const isLast = !body.on_screen;
  return bodyOfSuccess(
    await askTheServer('/presence/here', { body, keepalive: isLast, renews: !isLast, store }),
  );
}
