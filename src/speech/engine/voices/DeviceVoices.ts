import { ago } from '../../../host/ago.ts';
import type { PhoneTtsEngine } from '../PhoneTtsEngine.ts';
import { readSpokenLanguage, type SpokenLanguage } from '../SpokenLanguage.ts';
import { installedTagsIn, tagsIn } from './voiceTags.ts';

const remembersFor = 30 * 60_000;

/** Which voices the device has. What the engine said of them holds for half an hour. */
export class DeviceVoices {
  private readonly engine: PhoneTtsEngine;
  private asked: { at: number; tags: Promise<string[]> } | null = null;
  private readonly verdicts = new Map<string, { at: number; canSpeak: boolean }>();

  constructor(engine: PhoneTtsEngine) {
    this.engine = engine;
  }

  /** Those of the installed voices, without any that was just refused. Null if the engine tells of none. */
  async tags(): Promise<string[] | null> {
    if (!this.asked || !isFresh(this.asked)) this.asked = { at: Date.now(), tags: this.ask() };
    const tags = await this.asked.tags;
    return tags.length > 0 ? tags.filter((tag) => this.verdictOn(tag) !== false) : null;
  }

  /** For an engine that lists nothing. Where it won't even answer, the voice is worth a try. */
  async hasAVoiceFor(tag: string): Promise<boolean> {
    const known = this.verdictOn(tag);
    if (known !== null) return known;
    const { state } = await this.inspect(tag);
    const canSpeak = state === 'ready' || state === 'unknown';
    this.verdicts.set(tag, { at: Date.now(), canSpeak });
    return canSpeak;
  }

  /** Asks anew each time. */
  async inspect(tag: string): Promise<SpokenLanguage> {
    const installed = await this.engine.isLanguageInstalled(tag);
    return readSpokenLanguage(installed, await this.engine.isLanguageKnown(tag), tag);
  }

  wasRefused(tag: string): void {
    this.verdicts.set(tag, { at: Date.now(), canSpeak: false });
  }

  markStale(): void {
    this.asked = null;
    this.verdicts.clear();
  }

  private async ask(): Promise<string[]> {
    const installed = installedTagsIn(await this.engine.getVoices());
    return installed.length > 0 ? installed : tagsIn(await this.engine.getLanguages());
  }

  private verdictOn(tag: string): boolean | null {
    const verdict = this.verdicts.get(tag);
    return verdict && isFresh(verdict) ? verdict.canSpeak : null;
  }
}

const isFresh = ({ at }: { at: number }): boolean => ago(at) < remembersFor;
