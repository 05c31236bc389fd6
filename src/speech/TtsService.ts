import { notBuiltYet } from '../notBuiltYet.ts';

/** Reads aloud what the person wants to hear. Not there yet: nothing is spoken. */
export class TtsService {
  /** Of all the copies of the app, this one speaks from now on. */
  async becomeTheApp(): Promise<void> {
    notBuiltYet('speech');
  }

  /** A few words for somebody who isn't looking at the screen. Those of an SOS go before everything else. */
  async speakCue(_words: string, _isSos: boolean, _languageTag: string): Promise<void> {
    notBuiltYet('speech');
  }
}

declare module '../services.ts' {
  interface ServiceTypes {
    TtsService: TtsService;
  }
}
