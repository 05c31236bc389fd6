/** Reads aloud what the person wants to hear. Not there yet: nothing is spoken. */
export class TtsService {
  /** Of all the copies of the app, this one speaks from now on. */
  async becomeTheApp(): Promise<void> {}
}

declare module '../services.ts' {
  interface ServiceTypes {
    TtsService: TtsService;
  }
}
