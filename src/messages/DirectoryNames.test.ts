/*
 * Checks what `DirectoryNames` shows for names that are too long, turn the text around, pile up
 * marks or have nothing to see. Names come in through `rememberAll`, as the directory's, or
 * straight to `label` and `nameOver`, as a channel's. Both ways must end in the same cleaned text.
 */
import { expect, it } from 'vitest';
import { Participant } from '../channel/records/Participant.ts';
import { DirectoryNames } from './DirectoryNames.ts';

it('shows of a name as long as a book the beginning, whether the directory or a channel tells it', () => {
  const names = new DirectoryNames();
  // Characters are counted by code point, so 60 of these stay whole although each takes two units
  // of a string.
  const book = '🏔'.repeat(900_000);
  const shown = `${'🏔'.repeat(60)}…`;
  const jonas = Participant.fromJson({ socket_id: 's', user_id: 7, name: book });
  names.metOnTheChannel(jonas ? [jonas] : []);
  expect([names.nameOver('s', book), names.label(null, book)]).toEqual([shown, shown]);
  names.rememberAll([{ id: 7, name: book, handle: '', role: '' }]);
  // Once the directory names user 7, that name wins over whatever the connection sends.
  expect(names.nameOver('s', 'Control Room')).toBe(shown);
});

it('lets no name turn the words around it, or cover them', () => {
  const shown = (name: string) => new DirectoryNames().label(null, name);
  expect(shown('\u202erofakO aramA')).toBe('rofakO aramA');
  expect(shown(`Z${'\u0301'.repeat(50)}oe`)).toBe(`Z${'\u0301'.repeat(4)}oe`);
  expect(shown('\u202e')).toBe('Someone');
  expect(shown('مهرداد کریمی')).toBe('مهرداد کریمی');
});

it('names nobody with letters that can’t be seen', () => {
  const names = new DirectoryNames();
  // The last one has letters, but only after 60 joiners. The cut comes first and leaves nothing to
  // see, so it counts as blank.
  for (const name of ['\u3164', '\u200b\u2800 \ufe0f', `${'\u200d'.repeat(60)}Mei`]) {
    expect(names.label(7, name)).toBe('Someone');
    const call = (id: number, name: string) => names.rememberAll([{ id, name, handle: '', role: '' }]);
    call(7, name);
    expect(names.label(7, 'Jonas')).toBe('Jonas');
    call(8, 'Mei');
    // A blank name must not wipe out the one learnt before.
    call(8, name);
    expect(names.nameOf(8)).toBe('Mei');
  }
  // A joiner between visible signs is no reason to refuse the name.
  expect(names.label(7, '👩‍🚒')).toBe('👩‍🚒');
});

it('marks a guest whom the directory can’t name whatever they type on the channel, and nobody twice', () => {
  const names = new DirectoryNames();
  const heard: string[] = [];
  // The blank name is not stored, yet the new role alone changes what is drawn, so listeners must
  // still be told.
  names.changes.subscribe(() => heard.push(names.label(9, 'Amara Okafor')));
  names.rememberAll([{ id: 9, name: '\u3164', handle: '', role: 'Guest' }]);
  expect(heard.at(-1)).toBe('Amara Okafor (Guest)');
  expect(names.label(9, 'Amara Okafor (Guest)')).toBe('Amara Okafor (Guest)');
});
