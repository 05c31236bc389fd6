import { asapScheduler, type Observable, observeOn, Subject } from 'rxjs';
import { AccountVisit } from '../account/visit/AccountVisit.ts';
import { Counter } from '../Counter.ts';
import { ago } from '../host/ago.ts';
import { liveDebugChannel } from '../host/channels/liveDebugChannel.ts';
import { readObject } from '../host/readers.ts';
import type { JsonObject } from '../network/contractReaders.ts';
import { askAboutSessions } from './askAboutSessions.ts';
import { Capture } from './Capture.ts';
import { endedSessions } from './endedSessions.ts';
import type { LiveDebugEvent, RowDetails } from './LiveDebugEvent.ts';
import { LiveDebugSession } from './LiveDebugSession.ts';
import { PressOutcome } from './PressOutcome.ts';
import { PressOutcomes } from './PressOutcomes.ts';
import { RowLog } from './RowLog.ts';
import { RowsDelivery } from './RowsDelivery.ts';
import { SessionUpload } from './SessionUpload.ts';
import { categoryOfTrace, fieldsForSupport, levelOfTrace } from './traceRows.ts';

/** A voice event so soon after a headset press is marked with it. */
const nearAPress = 3_000;

interface StartOptions {
  /** A session of the app's own with fewer ms left is begun anew. */
  atLeast?: number;
  /** Asked once the server has agreed: a session that is no longer wanted never begins. */
  isWanted?: () => boolean;
}

/**
 * The one log of what headset, sound and connection do. Any code may write to it at any time: a row is kept only while
 * a support session streams, or a test on this device holds a capture.
 */
export class LiveDebug {
  static readonly instance = new LiveDebug();

  /** Counts up when the session, the request or the upload has changed; not with every row. */
  readonly changes = new Counter();
  /** Support's request, until the person has answered it. */
  asking: LiveDebugSession | null = null;
  /** A few words on the last failure. */
  why: string | null = null;
  /** What support should know of the app from the start. */
  appFacts: (() => Promise<JsonObject>) | null = null;

  readonly outcomes = new PressOutcomes(
    (corr, data) => {
      const outcome = PressOutcome.fromWire(data.outcome);
      const wentWrong = outcome === PressOutcome.notActed || outcome === PressOutcome.refused;
      this.record('headset', 'press_outcome', data, { corr, lvl: wentWrong ? 'warn' : 'info' });
    },
    (corr, data) => this.record('headset', 'press_timing', data, { corr }),
  );

  private readonly recorded = new Subject<LiveDebugEvent>();
  /** Every row in its order, once its writer has returned. */
  readonly rows: Observable<LiveDebugEvent> = this.recorded.pipe(observeOn(asapScheduler));

  private readonly log = new RowLog();
  private readonly capture = new Capture(this.log, {
    record: (...row) => this.record(...row),
    voiceTrace: (what, fields) => this.voiceTrace(what, fields),
    upload: () => void this.live?.flush(),
  });
  /** Of the session that streams, or else of the last one. */
  private upload: SessionUpload | null = null;
  private localCaptures = 0;
  private starting: Promise<boolean> | null = null;
  /** Of all who wait for it. */
  private startIsWanted: (() => boolean)[] = [];
  private stopping: { upload: SessionUpload; done: Promise<void> } | null = null;
  /** By `keyOf`. */
  private readonly accepted = new Set<string>();
  private pressCorr: string | null = null;
  private lastPress: { corr: string; at: number } | null = null;

  /** The one that records now: none from its "End" on, though its last rows may still be on their way. */
  get session(): LiveDebugSession | null {
    return this.live?.until === Number.POSITIVE_INFINITY ? this.live.session : null;
  }

  get streaming(): boolean {
    return this.session !== null;
  }

  get capturing(): boolean {
    return this.streaming || this.localCaptures > 0;
  }

  get kept(): readonly LiveDebugEvent[] {
    return [...this.log.kept];
  }

  get lastSeq(): number {
    return this.log.lastSeq;
  }

  get sent(): number {
    return this.upload?.sent ?? 0;
  }

  get waiting(): number {
    return this.log.outbox.length;
  }

  get dropped(): number {
    return this.log.dropped;
  }

  private get live(): SessionUpload | null {
    return this.upload?.isClosed ? null : this.upload;
  }

  /** No messages, names or places: the person has been promised that. */
  record(cat: string, name: string, data: JsonObject, details?: RowDetails): void {
    const { corr = null, lvl = 'info' } = details ?? {};
    const t = details?.t ?? Date.now();
    const isForSupport = this.live !== null && t <= this.live.until;
    if (!isForSupport && this.localCaptures === 0) return;
    const row = { seq: ++this.log.lastSeq, t, cat, name, lvl, corr, data };
    this.log.keep(row);
    if (isForSupport) this.log.queue(row);
    this.recorded.next(row);
    this.outcomes.see(row);
  }

  voiceTrace(what: string, fields: JsonObject): void {
    if (!this.capturing) return;
    const { lastPress } = this;
    const ms = lastPress ? ago(lastPress.at) : -1;
    const near = ms >= 0 && ms < nearAPress && { near_press: lastPress?.corr, ms_after_press: ms };
    this.record(
      categoryOfTrace(what),
      what,
      { ...fieldsForSupport(fields), ...near },
      { lvl: levelOfTrace(what) },
    );
  }

  /** The phone's push-to-talk service has reported this press; `corr` is the service's own mark for it. */
  pressReceived(action: string, corr: string | null, known: boolean): void {
    this.pressCorr = corr;
    if (corr !== null) this.lastPress = { corr, at: Date.now() };
    this.record('headset', 'dravel_received', { action, known }, { corr });
  }

  /** The app does what the last press asked for. */
  pressActing(action: string): void {
    this.record('headset', 'dravel_acting', { action }, { corr: this.pressCorr });
  }

  /** Keeps rows on this device. Each needs exactly one `endLocalCapture`. */
  beginLocalCapture(): void {
    this.localCaptures += 1;
    void this.startCapture();
  }

  endLocalCapture(): void {
    this.localCaptures = Math.max(0, this.localCaptures - 1);
    if (!this.capturing) this.capture.stop();
  }

  /** Reads the host's rows now. */
  drain(): Promise<void> {
    return this.capture.drain();
  }

  deliveryOf(from: number, to: number): RowsDelivery {
    return new RowsDelivery(
      this.log.count(from, to),
      !!this.live?.round,
      this.session?.code ?? null,
      this.why,
    );
  }

  /** The server names a session: one that support asks for, or one that runs. */
  heardFromPresence(value: unknown): void {
    const heard = LiveDebugSession.fromJson(value);
    if (!heard) return;
    if (LiveDebugSession.isActive(heard)) {
      if (!endedSessions.has(heard)) void this.begin(heard);
      // While its last rows go out, the end is still to come.
      else if (heard.id !== this.live?.session.id)
        void sayEnded(heard, 'app_stopped', AccountVisit.current.value);
    } else if (LiveDebugSession.isRequested(heard)) {
      if (endedSessions.has(heard))
        return void askAboutSessions([heard.id, 'answer'], { body: { accept: false } });
      if (this.accepted.has(keyOf(heard)) || heard.id === this.asking?.id) return;
      this.asking = heard;
      this.notify();
    }
  }

  async checkForRequest(): Promise<void> {
    const reply = await askAboutSessions(['current'], { method: 'GET' });
    if (reply.ok) this.heardFromPresence(reply.data.session);
  }

  /** True when the session streams afterwards. */
  async answer(accept: boolean): Promise<boolean> {
    const { asking } = this;
    if (!asking) return false;
    this.asking = null;
    if (accept) this.accepted.add(keyOf(asking));
    // No stays no, also where the app begins anew, or the server calls the session active.
    else this.turnDown(asking);
    this.notify();
    const reply = await askAboutSessions([asking.id, 'answer'], { body: { accept }, retries: true });
    if (!reply.ok) {
      this.why = reply.why;
      // Whoever said yes is asked again, should the server still wait for that.
      if (accept) this.accepted.delete(keyOf(asking));
    }
    const session = reply.ok && accept ? activeIn(reply.data) : null;
    if (session) await this.begin(session);
    this.notify();
    return session !== null && this.streaming;
  }

  /** True when a session streams afterwards. */
  async startFromApp({ atLeast, isWanted = () => true }: StartOptions = {}): Promise<boolean> {
    if (this.live && this.stopping?.upload === this.live) await this.stopping.done;
    const { live } = this;
    if (live) {
      const { session, left } = live;
      if (atLeast === undefined || left >= atLeast) return true;
      if (session.startedFrom !== 'app') {
        const [left_s, wanted_s] = [left, atLeast].map((ms) => Math.trunc(ms / 1000));
        const data = { started_from: session.startedFrom, left_s, wanted_s };
        this.record('session', 'short_for_test', data, { lvl: 'warn' });
        return true;
      }
    }
    const visit = AccountVisit.current.value;
    this.startIsWanted.push(isWanted);
    this.starting ??= (
      live ? this.stop().then(() => this.askToStart(visit)) : this.askToStart(visit)
    ).finally(() => {
      this.starting = null;
      this.startIsWanted = [];
    });
    return this.starting;
  }

  /** Records nothing more for the session, sends what still waits, and tells the server. */
  async stop(reason = 'app_stopped'): Promise<void> {
    const upload = this.live;
    if (!upload) return;
    if (this.stopping?.upload !== upload) this.stopping = { upload, done: this.finish(upload, reason) };
    await this.stopping.done;
  }

  /** Neither the request nor the rows of an account that has gone are the next one's business. */
  forget(): void {
    this.asking = null;
    this.why = null;
    this.end(true);
    this.log.kept.length = 0;
    this.notify();
  }

  /** What is known of this phone and app right now. Where the phone doesn't answer, the app's own facts remain. */
  async collectHeader(): Promise<JsonObject> {
    const host: JsonObject = await liveDebugChannel.header().catch(() => ({}));
    const facts = await this.appFacts?.().catch(() => ({}));
    return {
      ...host,
      app: { ...readObject(host.app), build_mode: 'release', ...facts },
      live_debug: {
        session: this.live?.session.id ?? null,
        dropped: this.dropped,
        sent: this.sent,
        waiting: this.waiting,
        clock_offset_ms: this.upload?.clockOffsetMs ?? null,
        last_round_trip_ms: this.upload?.lastRoundTripMs ?? null,
      },
    };
  }

  private async askToStart(visit: AccountVisit | null): Promise<boolean> {
    // What happens while the server makes up its mind is offered to the session.
    this.beginLocalCapture();
    try {
      const body = { minutes: 30, started_from: 'app', header: await this.collectHeader() };
      const reply = await askAboutSessions([], { body, visit });
      const session = reply.ok ? activeIn(reply.data) : null;
      if (session && !this.startIsWanted.some((isWanted) => isWanted())) {
        this.turnDown(session);
        void sayEnded(session, 'app_stopped', visit);
      } else if (session) await this.begin(session, { hasHeader: true });
      else this.why = reply.ok ? 'no_session' : reply.why;
      return session !== null && this.streaming;
    } finally {
      this.endLocalCapture();
      this.notify();
    }
  }

  private turnDown(session: LiveDebugSession): void {
    endedSessions.add(session);
    if (session.id === this.session?.id) this.end(true);
  }

  /** Nothing is awaited before the session is set, so one that is heard of twice begins once. */
  private async begin(session: LiveDebugSession, { hasHeader = false } = {}): Promise<void> {
    if (endedSessions.has(session) || session.id === this.session?.id) return;
    if (this.upload) this.upload.isClosed = true;
    const { copies, leftOut } = this.log.beginSession(session.lastSeq);
    const upload = new SessionUpload(session, AccountVisit.current.value, this.log, {
      record: (...row) => this.record(...row),
      collectHeader: () => this.collectHeader(),
      failed: (why) => {
        this.why = why;
      },
      over: (forGood) => this.end(forGood),
      notify: () => this.notify(),
    });
    if (hasHeader) upload.headerAt = Date.now();
    this.upload = upload;
    this.why = null;
    // The bar shows from the first row on, however long the host takes.
    this.notify();
    await this.startCapture();
    if (upload.isClosed) return;
    this.record('session', 'started', {
      id: session.id,
      started_from: session.startedFrom,
      minutes: session.minutes,
      ...(session.lastSeq > 0 && { resumed_after_seq: session.lastSeq }),
      ...(copies > 0 && { before_session_rows: copies }),
      ...(leftOut > 0 && { before_session_left_out: leftOut }),
    });
  }

  private async finish(upload: SessionUpload, reason: string): Promise<void> {
    endedSessions.add(upload.session, upload.visit);
    upload.until = Date.now();
    this.notify();
    await this.drain();
    if (!upload.isClosed) this.record('session', 'ended', { reason }, { t: upload.until });
    if (!this.capturing) this.capture.stop();
    await upload.finish();
    if (!upload.isClosed) this.end(true);
    await sayEnded(upload.session, reason, upload.visit);
  }

  /** On this device only: the server is told nothing. */
  private end(forGood: boolean): void {
    const upload = this.live;
    if (!upload) return;
    if (forGood) endedSessions.add(upload.session, upload.visit);
    upload.isClosed = true;
    this.log.giveUp(this.log.outbox);
    if (!this.capturing) this.capture.stop();
    this.notify();
  }

  private async startCapture(): Promise<void> {
    if (this.capture.isRunning) return;
    this.outcomes.reset();
    await this.capture.start();
  }

  private notify(): void {
    this.changes.countUp();
  }
}

/** Ids are unique on one server only. */
function keyOf({ id }: LiveDebugSession): string {
  return `${id}::${AccountVisit.current.value?.scopeId}`;
}

function activeIn(data: JsonObject): LiveDebugSession | null {
  const session = LiveDebugSession.fromJson(data.session);
  return session && LiveDebugSession.isActive(session) ? session : null;
}

async function sayEnded({ id }: LiveDebugSession, reason: string, visit: AccountVisit | null): Promise<void> {
  await askAboutSessions([id, 'end'], { body: { reason }, visit });
}
