/*
 * Decides which language tag the engine gets before a run is read. A run in the person's own
 * language keeps their voice; for another, the listed voices are searched, and an engine that
 * lists none is asked directly. Where nothing fits or the engine refuses, it goes back to the
 * person's own voice, so reading can go on.
 */
import { LiveDebug } from '../../../diagnostics/LiveDebug.ts';
import { deviceLanguage } from '../../../host/speech/deviceLanguage.ts';
import {
  closestDeviceTagFor,
  deviceTagFor,
  preferredTagFor,
  primaryOf,
} from '../../../host/speech/deviceTagFor.ts';
import { quietly } from '../../../network/quietly.ts';
import type { PhoneTtsEngine } from '../PhoneTtsEngine.ts';
import type { DeviceVoices } from './DeviceVoices.ts';

/** Sets the engine to the voice that a run wants, and to the person's own again afterwards. It never fails. */
export class VoiceChoice {
  private readonly engine: PhoneTtsEngine;
  private readonly voices: DeviceVoices;
  /** The language chosen in the settings, or the empty text. */
  private readonly chosen: () => string;
  /**
   * Keeps the console to one line for each language. The diagnostic row is recorded every time.
   */
  private readonly notedAsMissing = new Set<string>();

  constructor(engine: PhoneTtsEngine, voices: DeviceVoices, chosen: () => string) {
    this.engine = engine;
    this.voices = voices;
    this.chosen = chosen;
  }

  get ownLanguage(): string | null {
    return this.chosen() || deviceLanguage();
  }

  async selectVoiceForRun(language: string | null): Promise<void> {
    const wanted = voiceForRun(language, this.ownLanguage);
    const tag = language && wanted && (await this.deviceTagOf(language, wanted));
    if (!tag) return this.selectOwnVoice();
    try {
      await this.engine.setLanguage(tag);
    } catch (failure) {
      // Takes the tag out of the listed voices for a while, so the next run in this language
      // doesn't run into the same refusal.
      this.voices.wasRefused(tag);
      this.noVoiceFor(language, null, failure);
      await this.selectOwnVoice();
    }
  }

  /** For an item that names its voice itself. */
  async borrow(tag: string): Promise<void> {
    await quietly(() => this.engine.setLanguage(tag));
  }

  async selectOwnVoice(): Promise<void> {
    // If nothing is chosen and the engine was never given a language, no tag results and the
    // engine is left as it is.
    const ofTheDevice = this.engine.wasGivenALanguage && deviceLanguage();
    const tag = this.chosen() || (ofTheDevice && withARegion(ofTheDevice));
    if (tag) await quietly(() => this.engine.setLanguage(tag));
  }

  private async deviceTagOf(language: string, wanted: string): Promise<string | null> {
    const tags = await this.voices.tags();
    // Null means that the engine lists nothing, and only then does its answer on the one tag
    // decide. If that is no, both searches below are skipped and null leads to the person's own
    // voice.
    if (!tags && (await this.voices.hasAVoiceFor(wanted))) return wanted;
    const exact = tags && deviceTagFor(language, tags);
    if (exact) return exact;
    const closest = tags && closestDeviceTagFor(language, tags);
    this.noVoiceFor(language, closest);
    return closest;
  }

  private noVoiceFor(language: string, instead: string | null, failure?: unknown): void {
    const row = { language, used: instead ?? 'default' };
    // Not awaited, so that the reading doesn't wait for the record.
    void quietly(() => LiveDebug.instance.record('app', 'speech_voice_missing', row, { lvl: 'warn' }));
    if (this.notedAsMissing.has(language)) return;
    this.notedAsMissing.add(language);
    const why = failure ? ` (${failure})` : '';
    console.debug(
      `corvane.tts no voice for ${language} on this device; reading that part in the nearest voice instead${why}`,
    );
  }
}

/** Null where the person's own voice reads the run. */
function voiceForRun(language: string | null, own: string | null): string | null {
  // Only the primary language counts: with "en-US" as their own, a run in "en-GB" gives null, and
  // one in "fa" gets a tag with a region.
  return language && primaryOf(language) !== primaryOf(own ?? '') ? withARegion(language) : null;
}

function withARegion(tag: string): string {
  return tag.includes('-') ? tag : preferredTagFor(tag);
}
