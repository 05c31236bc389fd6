/*
 * Waits for a key press and publishes each stage in state, from ready to listening and then to
 * detected or nothingCame. listen() starts a wait, a free key ends it through take(), and a taken
 * one is only noted while the wait goes on. stop() can be called at any time, and whoever made the
 * object calls it when done.
 */
import { BehaviorSubject, Subscription, takeUntil, timer } from 'rxjs';
import type { HwKeyEvent } from '../../../host/channels/hardwareKeysChannel.ts';
import { captureKeyPresses } from '../../../keys/captureKeyPresses.ts';

export type KeyLearningState =
  | { readonly stage: 'ready' }
  | { readonly stage: 'listening' | 'nothingCame'; readonly wasRefused: boolean }
  | { readonly stage: 'detected'; readonly event: HwKeyEvent; readonly readAt: Date };

const listensFor = 20_000;

/** Waits for one press of a key, other than the one that has a job already. */
export class KeyLearning {
  readonly state = new BehaviorSubject<KeyLearningState>({ stage: 'ready' });

  private readonly isTaken: (key: HwKeyEvent) => boolean;
  private listening = Subscription.EMPTY;

  constructor(isTaken: (key: HwKeyEvent) => boolean) {
    this.isTaken = isTaken;
  }

  listen(): void {
    this.stop();
    // Begins as false with each listen(), so a refusal from an earlier try is not shown again.
    let wasRefused = false;
    const show = (stage: 'listening' | 'nothingCame') => this.state.next({ stage, wasRefused });
    show('listening');
    this.listening = captureKeyPresses()
      .pipe(takeUntil(timer(listensFor)))
      .subscribe({
        next: (event) => {
          if (!this.isTaken(event)) return this.take(event);
          wasRefused = true;
          show('listening');
        },
        // Reached when the timer ends the wait. stop() unsubscribes without completing, so a
        // detected key is not overwritten by nothingCame.
        complete: () => show('nothingCame'),
      });
  }

  stop(): void {
    this.listening.unsubscribe();
  }

  private take(event: HwKeyEvent): void {
    this.stop();
    this.state.next({ stage: 'detected', event, readAt: new Date() });
  }
}
