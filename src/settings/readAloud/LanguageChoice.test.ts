/*
 * Tests how a language is chosen, using a real speech service on in-memory storage with a faked
 * voice output. The helper builds a device from a list of tags and runs the first listing. The
 * tests then change that list, or make the listing fail, and look at the chosen tag and the
 * published state.
 */
import { expect, it, vi } from 'vitest';
import type { SpokenLanguage } from '../../speech/engine/SpokenLanguage.ts';
import { TtsService } from '../../speech/TtsService.ts';
import { memoryPrefs } from '../../storage/memoryBackends.fixture.ts';
import { LanguageChoice } from './LanguageChoice.ts';

/** A device with these voices; a tag that ends in "?" has to be downloaded first. */
async function deviceWith(...voices: string[]) {
  const tts = new TtsService(await memoryPrefs());
  // A function, not a fixed list, so that a test can change the voices array afterwards and the
  // next listing shows it. For example 'fa-IR?' becomes the tag 'fa-IR' with the state
  // 'needsDownload'.
  const languages = () =>
    voices.map(
      (voice): SpokenLanguage => ({
        tag: voice.replace('?', ''),
        state: voice.endsWith('?') ? 'needsDownload' : 'ready',
      }),
    );
  const listing = vi.spyOn(tts.output, 'listLanguages').mockImplementation(async () => languages());
  vi.spyOn(tts.output, 'inspectLanguage').mockImplementation(
    async (tag) => languages().find((one) => one.tag === tag) ?? { tag, state: 'notOffered' },
  );
  // The sentence never gets its turn.
  const speak = vi.spyOn(tts, 'speak').mockReturnValue(new Promise(() => {}));
  const choice = new LanguageChoice(tts);
  // Nothing is chosen yet on a new device, so this lists the voices even though listing counts as
  // slow.
  await choice.ensureReady({ listingIsSlow: true });
  return { tts, choice, voices, listing, speak };
}

// The first row gives en-GB because the device's own order decides among the English voices that
// are ready. In the second, en-US still has to be downloaded, so the first ready voice of any
// language is taken.
it.each([
  [['de-DE', 'en-GB', 'en-US'], 'en-GB', null],
  [['en-US?', 'de-DE'], 'de-DE', null],
  [['en-US?'], null, 'This device has no voices to read with.'],
  [[], null, 'This device has no voices to read with.'],
])('of %j it starts with %s', async (voices, chosen, error) => {
  const { choice } = await deviceWith(...voices);
  expect(choice.chosen).toBe(chosen);
  expect(choice.state.value).toMatchObject({ error, loading: false });
});

it('keeps the old language until the new voice is installed, and then takes it', async () => {
  const { choice, voices, speak } = await deviceWith('en-US', 'fa-IR?');
  // The underscore form is turned into 'fa-IR' before it is compared or stored.
  await choice.pick('fa_IR');
  // Listing again clears the help because en-US still works, so refresh has to put the help for
  // fa-IR back. It gives null as the chosen language is not the one that needed help.
  expect(await choice.refresh()).toBeNull();
  expect([choice.chosen, choice.state.value.help?.state]).toEqual(['en-US', 'needsDownload']);
  expect(speak).not.toHaveBeenCalled();

  voices[1] = 'fa-IR';
  expect(await choice.refresh()).toBe('fa-IR');
  expect(choice.state.value).toMatchObject({ help: null, loading: false });
  // The test phrase is in the language just picked. The faked speak never settles, so this line is
  // reached only because pick does not wait for it.
  expect(speak).toHaveBeenCalledExactlyOnceWith(expect.stringMatching(/^سلام/));
  await choice.pick('en-US');
  expect(speak).toHaveBeenLastCalledWith('This is how messages will sound.');
});

it('spares a slow device a second listing, and says when a listing fails', async () => {
  const { tts, listing } = await deviceWith('en-US');
  listing.mockRejectedValue(new Error('no engine'));
  // A second page visit on the same service: it starts from the list learned before, and that list
  // is recent enough to skip the failing one.
  const again = new LanguageChoice(tts);
  await again.ensureReady({ listingIsSlow: true });
  expect(again.chosen).toBe('en-US');
  // Without the slow flag the listing does run and fails. That empties the languages, and with no
  // entry to find, the stored en-US no longer counts as chosen.
  await again.ensureReady({ listingIsSlow: false });
  expect([again.chosen, again.state.value.error]).toEqual([
    null,
    'The voices on this device could not be read.',
  ]);
});
