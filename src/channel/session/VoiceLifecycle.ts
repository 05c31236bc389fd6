import { ago } from '../../host/ago.ts';
import { type VoiceStep, VoiceTrace } from '../../voice/VoiceTrace.ts';

/** How many milliseconds a phase may take while a session is being set up; the others are no set-up. */
const budgets = {
  idle: null,
  admissionPending: 20_000,
  deviceLoading: 20_000,
  transportsCreating: 25_000,
  transportsConnecting: 30_000,
  audioRoutePreparing: 15_000,
  capturePreparing: 45_000,
  producerPreparing: 30_000,
  receivePreparing: 25_000,
  mediaVerifying: 20_000,
  ready: null,
  degradedSend: null,
  recovering: null,
  leaving: null,
  failed: null,
} as const;

export type VoicePhase = keyof typeof budgets;

/** While a session is being set up, another attempt waits for it. */
export function isSetUp(phase: VoicePhase): boolean {
  return budgets[phase] !== null;
}

/** What moved the session on. */
export type VoiceOwner = 'join' | 'joinRoom' | 'service' | 'signaling' | 'watchdog' | 'press';

/**
 * How far a voice session has come. Each attempt has a number: what an older one still does is recognised by it and
 * comes to nothing. A set-up that has stalled no longer stands in the way of the next.
 */
export class VoiceLifecycle {
  phase: VoicePhase = 'idle';
  /** Of the latest attempt, and another one once that is given up. */
  joinGeneration: number;
  private attemptBeganAt: number | null = null;
  private phaseSince = Date.now();
  private steps: VoiceStep[] = [];

  constructor(attemptsBefore = 0) {
    this.joinGeneration = attemptsBefore;
  }

  beginAttempt(owner: VoiceOwner, why: string): number {
    this.joinGeneration += 1;
    this.attemptBeganAt = Date.now();
    this.steps = [];
    this.move('admissionPending', owner, why);
    return this.joinGeneration;
  }

  /** The person goes somewhere else, or the connection is gone. What is being set up comes to nothing. */
  abandon(): void {
    this.joinGeneration += 1;
    if (this.isJoining) this.move('idle', 'join', 'not wanted any more');
  }

  /** False for an attempt that another one has followed. */
  enter(phase: VoicePhase, generation: number, why: string): boolean {
    if (generation === this.joinGeneration) {
      this.move(phase, 'join', why);
      return true;
    }
    const now = this.joinGeneration;
    VoiceTrace.event('lifecycle.stale_step', { phase, attempt: generation, now, owner: 'join', why });
    return false;
  }

  move(phase: VoicePhase, owner: VoiceOwner, why: string): void {
    const from = this.phase;
    const at_ms = this.sinceAttemptBegan;
    this.phase = phase;
    this.phaseSince = Date.now();
    this.steps.push({ phase, at_ms, owner, why });
    const attempt = this.joinGeneration;
    VoiceTrace.event('lifecycle.phase', { from, to: phase, attempt, at_ms, owner, why });
  }

  get isJoining(): boolean {
    return isSetUp(this.phase);
  }

  /** The join has yet to lead the sound to where it belongs, and opens the microphone by itself after that. */
  get hasYetToLeadTheSound(): boolean {
    return this.isJoining && !['capturePreparing', 'producerPreparing'].includes(this.phase);
  }

  get isProgressing(): boolean {
    const budget = budgets[this.phase];
    return budget !== null && ago(this.phaseSince) < budget;
  }

  get sinceAttemptBegan(): number {
    return this.attemptBeganAt === null ? 0 : ago(this.attemptBeganAt);
  }

  get timeline(): readonly VoiceStep[] {
    return [...this.steps];
  }

  whatIsMissing(): string {
    if (this.isJoining) return this.isProgressing ? 'still_building' : `stalled_at_${this.phase}`;
    if (this.phase === 'ready') return 'nothing';
    if (this.phase === 'degradedSend') return 'send';
    return this.phase === 'leaving' ? 'nothing_wanted' : 'session';
  }
}
