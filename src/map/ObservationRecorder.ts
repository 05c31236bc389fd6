import type { SharedPrefsStorageService } from '../storage/SharedPrefsStorageService.ts';

export interface SelfFix {
  readonly accountId: string;
  readonly latitude: number;
  readonly longitude: number;
  /** In metres. */
  readonly accuracy: number | null;
  readonly source: string;
}

/** Keeps what helps to find somebody until the server can be told. Not there yet: nothing is kept. */
export class ObservationRecorder {
  constructor(_store: SharedPrefsStorageService) {}

  async recordSelfFix(_fix: SelfFix): Promise<void> {}
}
