import type { BrowserContext, Page } from 'playwright-core';
import { storedBy } from './storedBy.ts';

export interface Said {
  readonly text: string;
  /** That of the voice which read it. */
  readonly language: string;
  /** `speaking` until it has ended. */
  end: 'speaking' | 'completed' | 'cancelled' | 'blocked';
}

declare global {
  interface Window {
    /** Answers when the utterance has ended. */
    beginsToSpeak(text: string, language: string): Promise<Said['end']>;
    stopsSpeaking(): Promise<void>;
    playsARecording(seconds: number): Promise<void>;
  }
}

/**
 * Stands in for the speech engine of a browser, over reloads too; call it before the app opens.
 * On a phone, `host.speech` is the engine. Recordings are really played, and only noted here.
 */
export async function speaking(context: BrowserContext, languages = ['en-US', 'fa-IR']) {
  const underWay = new Map<Said, { page: unknown; tell: (end: Said['end']) => void }>();
  const end = (how: Said['end'], page?: unknown) => {
    for (const [said, one] of underWay) {
      if (page && page !== one.page) continue;
      said.end = how;
      underWay.delete(said);
      one.tell(how);
    }
  };
  const engine = {
    /** Every utterance that was begun, in its order. */
    said: [] as Said[],
    /** How many seconds long each recording of the server was that began to play. */
    recordings: [] as number[],
    /** True: an utterance goes on until `finish`, or until the app cuts it off. */
    takesItsTime: false,
    /** True: the browser refuses, as it does before the page was touched. */
    blocks: false,
    get texts(): string[] {
      return engine.said.map(({ text }) => text);
    },
    finish: () => end('completed'),
  };

  await context.exposeBinding('beginsToSpeak', ({ page }, text: string, language: string) => {
    const atOnce = engine.blocks ? 'blocked' : 'completed';
    const said: Said = { text, language, end: engine.takesItsTime && !engine.blocks ? 'speaking' : atOnce };
    engine.said.push(said);
    return said.end === 'speaking' ? new Promise((tell) => underWay.set(said, { page, tell })) : said.end;
  });
  await context.exposeBinding('stopsSpeaking', ({ page }) => end('cancelled', page));
  await context.exposeFunction('playsARecording', (seconds: number) => void engine.recordings.push(seconds));
  await context.addInitScript(replaceTheEngine, languages);
  return engine;
}

/** Switches reading aloud on for one kind of conversation. */
export function chooseToHear(page: Page, scope: string): Promise<void> {
  return page.evaluate(async (key) => {
    const opening = indexedDB.open('corvane_settings');
    await new Promise((resolve) => opening.addEventListener('success', resolve));
    const writing = opening.result.transaction('plain', 'readwrite');
    writing.objectStore('plain').put({ type: 'bool', value: true }, key);
    await new Promise((resolve) => writing.addEventListener('complete', resolve));
    opening.result.close();
    new BroadcastChannel('corvane_settings').postMessage(key);
    // The app reads it anew, and nothing tells when it has.
    await new Promise((resolve) => setTimeout(resolve, 500));
  }, `tts_autoplay_${scope}`);
}

/** How many things are waiting to be read aloud. */
export const waitingIn = async (page: Page) =>
  Object.keys(await storedBy(page)).filter((key) => key.startsWith('plain/speech_q_')).length;

/** Runs in the page. The real utterance takes no made-up voice, so it is replaced too. */
function replaceTheEngine(languages: string[]): void {
  class Utterance extends EventTarget {
    voice: { lang: string } | null = null;
    readonly text: string;
    constructor(text: string) {
      super();
      this.text = text;
    }
  }
  Object.assign(window, { SpeechSynthesisUtterance: Utterance });
  Object.assign(speechSynthesis, {
    getVoices: () => languages.map((lang) => ({ lang, name: lang, localService: true, default: false })),
    cancel: () => void window.stopsSpeaking(),
    async speak(utterance: Utterance) {
      const end = await window.beginsToSpeak(utterance.text, utterance.voice?.lang ?? '');
      const error = end === 'blocked' ? 'not-allowed' : 'interrupted';
      utterance.dispatchEvent(
        end === 'completed' ? new Event('end') : Object.assign(new Event('error'), { error }),
      );
    },
  });

  const { play } = HTMLAudioElement.prototype;
  HTMLAudioElement.prototype.play = async function () {
    await play.call(this);
    if (this.src.startsWith('blob:')) void window.playsARecording(this.duration);
  };
}
