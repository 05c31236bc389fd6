/*
 * Turns the events of one voice client into the state, quality and sound of a call's link. `watch`
 * follows a client until `stop` or the next `watch`, and a read every three seconds renews the
 * quality and checks for a loss that has lasted too long. `lostAt` joins the two: it is set by a
 * loss, and cleared by joining or stopping.
 */
import { BehaviorSubject, interval, merge, Subscription } from 'rxjs';
import type { SocketService } from '../../channel/SocketService.ts';
import type { VoiceWay } from '../../channel/sound/VoiceWay.ts';
import { LinkReading } from '../../network/LinkWatch.ts';
import { quietly } from '../../network/quietly.ts';
import { CallLink } from './CallLink.ts';
import { callQualityFrom } from './callQualityFrom.ts';

const readsEvery = 3000;
const failsAfter = 20_000;

/** Tells how a call's connection stands, and how good it is. */
export class CallLinkWatch {
  readonly link = new BehaviorSubject(CallLink.resting);
  readonly reading = new BehaviorSubject<LinkReading>(LinkReading.unknown);
  readonly voiceWay = new BehaviorSubject<VoiceWay>('closed');
  readonly theirVoiceIsHere = new BehaviorSubject(false);

  private watching: Subscription | undefined;
  private lostAt: number | null = null;

  watch(client: SocketService): void {
    this.stop();
    // Kept in a local as well, so that a late read or refusal can tell by `closed` that its own
    // watch is over, even when another has begun.
    const watching = new Subscription();
    this.watching = watching;
    watching.add(client.joinedRoom.subscribe(() => this.joined()));
    watching.add(merge(client.disconnected, client.soundLost).subscribe(() => this.lost()));
    watching.add(client.voiceWay.subscribe((way) => this.voiceWay.next(way)));
    watching.add(client.voiceArrived.subscribe(() => this.theirVoiceIsHere.next(true)));
    watching.add(interval(readsEvery).subscribe(() => quietly(() => this.read(client, watching))));
    // Otherwise the client would leave as it does a talk channel, and take the call's sound with it.
    client.onRejoinRefused = () => watching.closed || this.change({ state: 'failed' });
  }

  stop(): void {
    this.watching?.unsubscribe();
    this.lostAt = null;
    // `reading` is not reset here and keeps its last value.
    this.change(CallLink.resting);
    this.voiceWay.next('closed');
    this.theirVoiceIsHere.next(false);
  }

  private joined(): void {
    this.lostAt = null;
    // The quality stays 'poor' after a break until the next read rates it.
    this.change({ state: 'connected' });
  }

  private lost(): void {
    // The first loss counts: if the sound goes five seconds after the connection, the time still
    // runs from the connection. A link that has failed stays so until it is joined again.
    this.lostAt ??= performance.now();
    if (this.link.value.state !== 'failed') this.change({ state: 'reconnecting', quality: 'poor' });
  }

  private async read(client: SocketService, watching: Subscription): Promise<void> {
    // Checked before the wait, so a slow reading cannot hold it up. It is noticed only at a read:
    // with a loss 2 s after the start, the read at 21 s finds 19 s gone, and the one at 24 s tells
    // of the failure.
    if (this.lostAt !== null && performance.now() - this.lostAt > failsAfter)
      this.change({ state: 'failed' });
    const reading = await client.readLink();
    if (watching.closed) return;
    this.reading.next(reading);
    // Without a connection there are no bad readings, and it would pass for a good one.
    if (this.lostAt === null) {
      this.change({ quality: callQualityFrom(reading, client.callQualityMetricsSnapshot()) });
    }
  }

  private change(change: Partial<CallLink>): void {
    const before = this.link.value;
    const link = { ...before, ...change };
    if (link.state !== before.state || link.quality !== before.quality) this.link.next(link);
  }
}
