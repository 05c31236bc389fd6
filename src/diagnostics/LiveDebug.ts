import type { JsonObject } from '../network/contractReaders.ts';
import { notBuiltYet } from '../notBuiltYet.ts';

/** Shows a supporter what the app does, if the person allows it. Not there yet: nobody looks, nothing is recorded. */
export class LiveDebug {
  static readonly instance = new LiveDebug();

  /** What a supporter should know of this device from the start. */
  header: (() => Promise<JsonObject>) | null = null;

  record(_category: string, _name: string, _fields: JsonObject): void {
    notBuiltYet('diagnostics');
  }

  voiceTrace(_what: string, _event: JsonObject): void {
    notBuiltYet('diagnostics');
  }

  /** The phone's push-to-talk service has reported this press; `corr` is the service's own mark for it. */
  pressReceived(_action: string, _corr: string | null, _isKnown: boolean): void {
    notBuiltYet('diagnostics');
  }

  /** The app does what the last press asked for. */
  pressActing(_action: string): void {
    notBuiltYet('diagnostics');
  }

  /** A supporter asks to look, by way of the server. */
  heardFromPresence(_request: unknown): void {
    notBuiltYet('diagnostics');
  }

  async stop(_reason: string): Promise<void> {
    notBuiltYet('diagnostics');
  }
}
