export type WhatTheAnswerMayDo = 'actOnIt' | 'giveItBack' | 'dropIt';

/** Counts whatever makes the answer to a press outdated: another press, its release, the end of the sound. */
export class PressGenerations {
  current = 0;

  pressed(): number {
    this.current += 1;
    return this.current;
  }

  /** A floor that was granted too late must go back, or nobody could speak. */
  whatTheAnswerMayDo(isGrant: boolean, pressedIn: number): WhatTheAnswerMayDo {
    if (pressedIn === this.current) return 'actOnIt';
    return isGrant ? 'giveItBack' : 'dropIt';
  }
}
