import type { LiveDebugEvent } from '../../diagnostics/LiveDebugEvent.ts';
import type { JsonObject } from '../../network/contractReaders.ts';
import { quietly } from '../../network/quietly.ts';
import { readWhole } from '../../network/readWhole.ts';
import type { Timers } from './Timers.ts';

/** How a countdown ended that the person has not cancelled. */
export type UncancelledEnd = 'safetyCancel' | 'practiceWouldSend';

interface SosWatchParts {
  /** Countdowns of this test are practice and send nothing. */
  readonly practice: boolean;
  readonly timers: Timers<'sos'>;
  cancelSos(): Promise<boolean>;
  onUncancelled(end: UncancelledEnd): void;
}

/** In seconds. */
const usualCountdown = 10;
/** Before a countdown would call for help. */
const margin = 2_000;
const soonest = 500;
const answersWithin = 2_000;

/** Knows whether an SOS from the headset counts down, and lets no test call for help in earnest. */
export class SosWatch {
  counting = false;
  /** Countdowns that the test took back itself. */
  safetyCancels = 0;
  /** A real one ran out. */
  ranOut = false;
  practiceWouldSend = 0;

  private readonly parts: SosWatchParts;

  constructor(parts: SosWatchParts) {
    this.parts = parts;
  }

  see({ cat, name, data }: LiveDebugEvent): void {
    switch (`${cat}/${name}`) {
      case 'sos/sos.headset_raised':
        this.raised(data);
        break;
      case 'sos/sos.headset_cancelled':
      case 'sos/sos.headset_ended':
        this.isOver();
        break;
      case 'sos/sos.headset_ran_out':
        this.isOver();
        if (data.still_wanted !== false) this.ranOut = true;
        break;
      case 'sos/sos.practice_off':
        if (data.countdown_dropped === true) this.isOver();
        break;
      case 'sos/sos.practice_would_send':
        this.isOver();
        this.practiceWouldSend += 1;
        this.parts.onUncancelled('practiceWouldSend');
        break;
    }
  }

  /** The first thing it does is to cancel: whatever else goes wrong, nobody is called for nothing. */
  async takeBack(): Promise<void> {
    if (!this.counting) return;
    this.isOver();
    this.safetyCancels += 1;
    const cancel = async () => this.parts.cancelSos();
    await quietly(() => cancel().catch(cancel), answersWithin);
  }

  private raised({ seconds, practice }: JsonObject): void {
    this.parts.timers.stop('sos');
    this.counting = true;
    if (this.parts.practice && practice === true) return;
    const ms = (readWhole(seconds) ?? usualCountdown) * 1000 - margin;
    this.parts.timers.start('sos', Math.max(ms, soonest), () => {
      void this.takeBack();
      this.parts.onUncancelled('safetyCancel');
    });
  }

  private isOver(): void {
    this.counting = false;
    this.parts.timers.stop('sos');
  }
}
