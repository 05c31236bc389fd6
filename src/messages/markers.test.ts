/*
 * Takes texts with a meaning of their own, such as calls for help, emoji markers, places and
 * contact cards, through the functions that write, read and preview them. Some are written and
 * read back; others are spelled out, which pins the form that other clients send.
 */
import { expect, it, onTestFinished } from 'vitest';
import { locationSummary, locationWire, parseLocationMessage } from './ChatLocationMessage.ts';
import { callForHelpText } from './callForHelpText.ts';
import { chatMessagePreview } from './chatMessagePreview.ts';
import { DirectoryNames } from './DirectoryNames.ts';
import { inOneLine } from './inOneLine.ts';
import { contactCardText, contactOf } from './SharedContact.ts';
import { isNothingButStandIns } from './standIns.ts';

it.each([
  [callForHelpText(' '), 'Asked for help'],
  ['Say CORVANE-SOS ', 'Say CORVANE-SOS '],
  ['a[e:1f600]b [e:1F1E8_1f1ed]', 'a😀b 🇨🇭'],
  ['[e:0023_fe0f_20e3]', '#️⃣'],
])('previews %j', (text, preview) => {
  expect(chatMessagePreview(text)).toBe(preview);
});

// Each is refused for its own reason: a keycap's base without 20e3 beside it, a letter, a
// direction control, an empty part after the underscore, a part that is not hexadecimal, and two
// numbers beyond the last code point. For those two, String.fromCodePoint would throw if the
// ranges did not stop them first.
it.each(['0023', '41', '202e', '1f600_', '1f60g', '110000', 'ffffffffffffffffff'])(
  'leaves the marker %s as written',
  (id) => {
    expect(chatMessagePreview(`[e:${id}]`)).toBe(`[e:${id}]`);
  },
);

it('writes a place as other clients read it', () => {
  const place = { latitude: 35.7, longitude: -51.4 };
  expect(locationWire(place).split('\n')).toEqual([
    'CORVANE-LOCATION 35.70000 -51.40000',
    'My location: 35.70000, -51.40000',
    expect.stringMatching(/^https:.*\?mlat=35.70000&mlon=-51.40000#map=17\/35.70000\/-51.40000$/),
  ]);
  expect(parseLocationMessage(locationWire(place))).toEqual(place);
  expect(locationSummary(place)).toBe('Location · 35.70000, -51.40000');
  expect(parseLocationMessage('\n CORVANE-LOCATION 90 -180 and more')).toEqual({
    latitude: 90,
    longitude: -180,
  });
});

// Latitude ends at 90 and longitude at 180. Both must stand on the marker's own line, as plain
// decimal numbers.
it.each(['91 0', '0 181', '12', '12\n13', 'NaN 0', '0x10 0', '12abc 0'])('finds no place at %j', (rest) => {
  expect(parseLocationMessage(`CORVANE-LOCATION ${rest}`)).toBeNull();
});

// A card without a second line still counts and gets a general name, while a word or 0 in place of
// the id makes it no card.
it("reads a colleague's card from the server's record before the text", () => {
  const mei = { userId: 3, name: 'Mei Chen' };
  const inText = (body: string) => contactOf({ contact: null, body });
  expect(inText(contactCardText(mei))).toEqual(mei);
  expect(inText('CORVANE-CONTACT 17')).toEqual({ userId: 17, name: 'A colleague' });
  expect(['CORVANE-CONTACT abc', 'CORVANE-CONTACT 0', 'Hello 17'].map(inText)).toEqual([null, null, null]);
  expect(contactOf({ contact: mei, body: 'CORVANE-CONTACT 17' })).toEqual(mei);
});

it('names the colleague whom a card is of, also in lists, quotes and toasts', () => {
  // The directory's name for id 3 wins over the one on the card's second line.
  DirectoryNames.instance.rememberAll([{ id: 3, name: 'Mei Chen', handle: '', role: '' }]);
  // The directory is one shared instance, so it is emptied even if the expectation fails.
  // Otherwise the name would stay for later tests.
  onTestFinished(() => DirectoryNames.instance.clear());
  expect(inOneLine('CORVANE-CONTACT 3\nAmara Okafor', 'contact')).toBe('Contact · Mei Chen');
});

it('tells what a keyboard left behind from an empty text and from words', () => {
  expect(['\uFFFC \uFFFD', ' ', '\uFFFCa'].map(isNothingButStandIns)).toEqual([true, false, false]);
});
