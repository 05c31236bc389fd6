/*
 * Drives `SpeechOutput` against `EngineInTest`, whose `said` list shows the language in which each
 * run was spoken. `phoneWith` builds a fresh phone from voice tags and hands back the parts that a
 * test may bend: the store, the device's answers and the wait. The fake device keeps its last
 * language, so a wrong prefix on a text means that the voice was not switched, or not switched
 * back, before that run.
 */
import { afterEach, describe, expect, it, vi } from 'vitest';
import { CustomerFeaturePolicySnapshot } from '../../account/rights/CustomerFeaturePolicySnapshot.ts';
import { signedInPrefs } from '../../account/signedInPrefs.fixture.ts';
import { LiveDebug } from '../../diagnostics/LiveDebug.ts';
import { AudioPlayerHelper } from '../../ui/sounds/AudioPlayerHelper.ts';
import { EngineInTest } from './EngineInTest.fixture.ts';
import { type ItemToSay, SpeechOutput } from './SpeechOutput.ts';

const plain = {
  level: 'normal',
  done: 0,
  emergencyAlertId: 0,
  language: null,
  voice: null,
  serverSpeech: '',
} as const;
const halfAnHour = 30 * 60_000;

async function phoneWith(...tags: string[]) {
  // Without fake timers this freezes only `Date`, while real timers go on. The half-hour test can
  // then move the clock to the exact millisecond.
  vi.setSystemTime(Date.now());
  // Fixes the device's language, so that the expected en-US does not depend on the machine that
  // runs the tests.
  vi.stubGlobal('navigator', { language: 'en-US' });
  vi.spyOn(console, 'debug').mockReturnValue();
  const record = vi.spyOn(LiveDebug.instance, 'record').mockReturnValue();
  const store = await signedInPrefs();
  const device = new EngineInTest(...tags);
  const wait = vi.fn(async () => {});
  const output = new SpeechOutput(store, { device, wait });
  return {
    store,
    device,
    wait,
    output,
    missing: () => record.mock.calls.map(([, , row]) => row),
    async say(text: string, more: Partial<ItemToSay> = {}) {
      await output.sayOne({ ...plain, text, ...more });
      // Empties the list as it reads it, so each call gives only its own utterances.
      return device.said.splice(0);
    },
  };
}

afterEach(() => {
  // Also ends the frozen `Date`, not just fake timers.
  vi.useRealTimers();
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
});

describe('voices', () => {
  it("change by runs, and the person's own comes back", async () => {
    const { say, store } = await phoneWith('en-GB', 'en-US', 'fa_IR', 'de-DE');
    // en-GB stands first in the list, yet the English runs get en-US, the device's own language.
    // The tag fa_IR comes back with a hyphen.
    expect(await say('Say سلام twice')).toEqual(['en-US: Say', 'fa-IR: سلام', 'en-US: twice']);
    // No voice has de-AT, so another region of the same language serves.
    expect(await say('Guten Tag', { language: 'de_AT' })).toEqual(['de-DE: Guten Tag']);
    // A voice named by the item reads the whole text as one run: the Persian word is not split
    // off. The next line shows that this voice was only borrowed.
    expect(await say('SOS سلام', { voice: 'en-GB' })).toEqual(['en-GB: SOS سلام']);
    expect(await say('Hello')).toEqual(['en-US: Hello']);
    // The two direction controls around the Persian word are removed before the text is cut into
    // runs, so they are not spoken.
    expect(await say('\u2068سلام\u2069 needs help')).toEqual(['fa-IR: سلام', 'en-US: needs help']);
    // Persian as the person's own language does not draw the English run to it.
    await store.setStringValue('tts_language', 'fa-IR');
    expect(await say('Hello سلام')).toEqual(['en-US: Hello', 'fa-IR: سلام']);
  });

  it("are the device's again after the person's choice is taken back, whether it has read or not", async () => {
    const { say, store, device, output } = await phoneWith('en-US', 'fa-IR');
    // `setLanguage` stores only a language that is found ready, so the device has to say yes here.
    device.isLanguageAvailable = device.isLanguageInstalled = async () => true;
    // The empty text stands for a choice that is taken back before anything was read with it; the
    // second round reads in between.
    for (const text of ['', 'آتش']) {
      await output.setLanguage('fa-IR');
      if (text) expect(await say(text)).toEqual([`fa-IR: ${text}`]);
      // Goes to the store directly, past `SpeechOutput`, which therefore has to notice the change
      // by itself at the next reading.
      await store.removeKey('tts_language');
      expect.soft(await say('Fire')).toEqual(['en-US: Fire']);
    }
  });

  it("fall back on the nearest or the person's own, which support is told", async () => {
    const { say, device, missing, output } = await phoneWith('en-US', 'no-NO');
    // A voice that is listed but marked as not installed does not count, so the Persian run falls
    // back on en-US.
    device.voices.push({ locale: 'fa-IR', features: ['notInstalled'] });
    expect(await say('Hei سلام', { language: 'nb-NO' })).toEqual(['no-NO: Hei', 'en-US: سلام']);
    expect(missing()).toEqual([
      { language: 'nb-NO', used: 'no-NO' },
      { language: 'fa', used: 'default' },
    ]);

    // The new list goes unnoticed at first: the voices already read stay in use until
    // `voicesMayHaveChanged` is called. The entry names its tag under `language` instead of
    // `locale`, which is understood too.
    device.voices = [{ language: 'fa-IR' }];
    expect(await say('سلام')).toEqual(['en-US: سلام']);
    // Three runs lacked their voice by now, but Persian twice: the same lack is told once.
    expect(console.debug).toHaveBeenCalledTimes(2);
    output.voicesMayHaveChanged();
    expect(await say('سلام')).toEqual(['fa-IR: سلام']);
  });

  it('that the engine refuses rest for half an hour', async () => {
    const { say, device } = await phoneWith('en-US', 'fa-IR');
    // Only the first call is refused. The second en-US below therefore comes from the rest period,
    // not from another refusal.
    vi.spyOn(device, 'setLanguage').mockRejectedValueOnce(new Error('busy'));
    expect(await say('سلام')).toEqual(['en-US: سلام']);
    vi.setSystemTime(Date.now() + halfAnHour - 1);
    expect(await say('سلام')).toEqual(['en-US: سلام']);
    // Together with the step before, this is exactly half an hour after the refusal, the first
    // moment at which Persian is tried again.
    vi.setSystemTime(Date.now() + 1);
    expect(await say('سلام')).toEqual(['fa-IR: سلام']);
  });

  it('are asked for one by one, and once, where the engine lists none', async () => {
    const { say, device } = await phoneWith();
    // A plain false rules Russian out, while an answer that is no boolean does not rule Persian
    // out.
    device.isLanguageInstalled = vi.fn(async (tag) => (tag === 'ru-RU' ? false : 'who knows'));
    expect(await say('سلام да سلام да')).toEqual(['fa-IR: سلام', 'en-US: да', 'fa-IR: سلام', 'en-US: да']);
    // Four runs but two languages: each answer is kept and used again.
    expect(device.isLanguageInstalled).toHaveBeenCalledTimes(2);
  });
});

describe('saying', () => {
  it.each([
    ['refused', 'the engine would not speak'],
    ['cancelled', 'speech was cancelled'],
    [new Error('not-allowed'), 'speech failed: not-allowed'],
  ] as const)('fails when the utterance is %s', async (ends, why) => {
    const { say, device } = await phoneWith('en-US');
    device.ends = ends;
    // Nobody called `stop` here, so even `cancelled` is a failure; in the next test the same
    // ending is a normal one.
    await expect(say('Hello')).rejects.toThrow(why);
  });

  it('ends at a stop, without a further run', async () => {
    const { say, device, output } = await phoneWith('en-US', 'fa-IR');
    // The utterance now lasts until `stop` cancels it.
    device.ends = null;
    const saying = say('Say سلام twice');
    // The first run must have begun, or the stop would come before there is anything to cut short.
    await vi.waitUntil(() => device.said.length);
    await output.stop();
    expect(await saying).toEqual(['en-US: Say']);
  });

  it('an emergency sounds its tone the first time only, also where the policy lets nothing be read', async () => {
    const { say, wait, output } = await phoneWith('en-US');
    const tone = vi.spyOn(AudioPlayerHelper, 'playAlarm').mockReturnValue();
    // `sayOne` takes the policy from the store for each emergency, so the method is replaced on
    // the prototype rather than on one snapshot.
    const allows = vi.spyOn(CustomerFeaturePolicySnapshot.prototype, 'allows').mockReturnValue(true);
    expect(await say('Fire', { level: 'emergency' })).toEqual(['en-US: Fire']);
    expect(await say('Fire', { level: 'emergency', done: 1 })).toEqual(['en-US: Fire']);
    expect(tone).toHaveBeenCalledTimes(1);

    // The stop falls into the wait that belongs to the tone. `sayOne` then finds a changed
    // generation and reads nothing.
    wait.mockImplementationOnce(() => output.stop());
    expect(await say('Fire', { level: 'emergency' })).toEqual([]);
    allows.mockReturnValue(false);
    expect(await say('Fire', { level: 'emergency' })).toEqual([]);
    // One tone for the first item, none for the repeat with `done: 1`, then one each for the
    // stopped and the forbidden item: the tone comes before both checks.
    expect(tone).toHaveBeenCalledTimes(3);
  });
});

describe('languages', () => {
  it('are listed after English and Persian where those are lacking, eight to a question', async () => {
    const { device, output } = await phoneWith();
    const listed = async () => (await output.listLanguages()).map(({ tag, state }) => `${tag} ${state}`);
    expect(await listed()).toEqual([]);
    device.languages = ['de_DE'];
    expect(await listed()).toEqual(['en-US notOffered', 'fa-IR notOffered', 'de-DE ready']);

    // Karen is no language tag and is left out. Persian, seven kinds of English and de-DE from the
    // line above make nine tags, hence questions of eight and one.
    device.voices = ['fa_IR', 'Karen', ...[...'ABCDEFG'].map((one) => ({ locale: `en-A${one}` }))];
    // The 0 is no boolean, so it is dropped and en-AB stays ready by its listed voice. The second
    // question gets the fixture's undefined, which changes nothing either.
    const asked = vi
      .spyOn(device, 'areLanguagesInstalled')
      .mockResolvedValueOnce({ 'en-AA': false, 'en-AB': 0 });
    expect((await listed()).filter((line) => !/en-A[C-G]/.test(line))).toEqual([
      'de-DE needsDownload',
      'en-AA needsDownload',
      'en-AB ready',
      'fa-IR ready',
    ]);
    expect(asked.mock.calls.map(([tags]) => tags.length)).toEqual([8, 1]);
  });

  it('can be chosen only when they are ready', async () => {
    const { device, output, store } = await phoneWith();
    device.isLanguageAvailable = async () => true;
    device.isLanguageInstalled = async (tag) => tag === 'fa-IR';
    expect(await output.setLanguage('fa_IR')).toEqual({ tag: 'fa-IR', state: 'ready' });
    // German is known but not installed: the caller learns its state, and the Persian choice stays
    // stored.
    expect(await output.setLanguage('de-DE')).toEqual({ tag: 'de-DE', state: 'needsDownload' });
    expect(store.getStringValue('tts_language')).toBe('fa-IR');
  });
});
