/*
 * Checks how a text is cut into words, found words and links. Several cases compare a compact
 * drawing of the pieces; as it shows a link's address and not its text, the cases about what a
 * link reads like look at the pieces themselves.
 */
import { expect, it } from 'vitest';
import { piecesOf } from './piecesOf.ts';

/** Links stand in <>, found words in []. */
const drawn = (text: string, searched = '') =>
  piecesOf(text, searched).map((piece) => {
    if (piece.kind === 'link') return `<${piece.address}>`;
    return piece.kind === 'found' ? `[${piece.text}]` : piece.text;
  });

it.each([
  ['See WWW.example.org/plan.', ['See ', '<https://WWW.example.org/plan>', '.']],
  ['(http://a.example/x), ftp://b.example،', ['(', '<http://a.example/x>', '), ', '<ftp://b.example>', '،']],
  ['https://a.example/Crane_(machine)!', ['<https://a.example/Crane_(machine)>', '!']],
  ['"https://a.example"<b>', ['"', '<https://a.example>', '"<b>']],
  ['www.. example.org javascript:alert(1)', ['www.. example.org javascript:alert(1)']],
])('finds the links in %s', (text, pieces) => {
  expect(drawn(text)).toEqual(pieces);
});

it('makes links of the first thirty addresses in a message, and leaves the others as written', () => {
  const addresses = Array.from({ length: 160 }, (_, at) => `www.a.example/${at}`);
  const pieces = piecesOf(addresses.join(' '), '');
  expect(pieces.filter(({ kind }) => kind === 'link').map(({ text }) => text)).toEqual(
    addresses.slice(0, 30),
  );
  // Joined again, the texts give back the whole message, so nothing after the thirtieth link is
  // lost.
  expect(pieces.map(({ text }) => text).join('')).toBe(addresses.join(' '));
});

// "1+1 (" has to be taken letter for letter, not as a pattern. "İ" grows to two code units in
// lower case, so places counted in a lower-cased copy would miss "gate" by two.
it.each([
  [
    'Plan www.plan.org PLANplan',
    ' pLan ',
    ['[Plan]', ' ', '<https://www.plan.org>', ' ', '[PLAN]', '[plan]'],
  ],
  ['1+1 (or 11)', '1+1 (', ['[1+1 (]', 'or 11)']],
  ['İİ gate two', 'gate', ['İİ ', '[gate]', ' two']],
])('marks in %s what is searched', (text, searched, pieces) => {
  expect(drawn(text, searched)).toEqual(pieces);
});

// Forty marks fall before the link, which leaves ten of the fifty for the 900 places after it: the
// limit holds for the whole text, not for each stretch.
it('marks the first fifty places of what is searched, also around links, and leaves the others as written', () => {
  const text = `${'e '.repeat(40)}www.a.org ${'e '.repeat(900)}`;
  const pieces = piecesOf(text, 'e');
  expect(pieces.filter(({ kind }) => kind === 'found')).toHaveLength(50);
  expect(pieces.map((piece) => piece.text).join('')).toBe(text);
});

it('reads a link as what it opens, whatever turns its letters around, and leaves the words as written', () => {
  const text = '\u202bسلام\u202c https://\u202e@spam.example/gro.euceser\u2069';
  expect(piecesOf(text, '')).toMatchObject([
    { text: '\u202bسلام\u202c ' },
    {
      text: 'https://@spam.example/gro.euceser (spam.example)',
      address: 'https://@spam.example/gro.euceser',
    },
  ]);
});

it.each([
  ['https://good.org\u2215x.evil.example', / \(good\.xn--.*\.evil\.example\)$/],
  ['https://good.org@evil.example/', / \(evil\.example\)$/],
  ['https://a.example.good.org@a.example', / \(a\.example\)$/],
  ['WWW.Good.org/a@b', /^WWW\.Good\.org\/a@b$/],
  ['http://Good.org:80', /^http:\/\/Good\.org:80$/],
  ['https://good.org?to=x', /^https:\/\/good\.org\?to=x$/],
])('says where %s leads, if it reads like another address', (link, shown) => {
  expect(piecesOf(link, '')[0]?.text).toMatch(shown);
});

// A find within a joined emoji spreads to all of it: searching 👍 marks 👍🏽 with its skin tone.
it('never cuts an emoji apart', () => {
  expect(drawn('Done 👍🏽 👩🏽‍🚒')).toEqual(['Done 👍🏽 👩🏽‍🚒']);
  expect(drawn('Done 👍🏽!', '👍')).toEqual(['Done ', '[👍🏽]', '!']);
  expect(drawn('Call 👩🏽‍🚒', '🚒')).toEqual(['Call ', '[👩🏽‍🚒]']);
});
