/*
 * Pins how `AvatarChoices.fromJson` reads answers that are empty or oddly formed: a bad value
 * falls back or drops its entry, and nothing throws.
 */
import { expect, it } from 'vitest';
import { AvatarChoices, pictureIds } from './AvatarChoices.ts';

it('assumes what most organisations allow where the server says nothing', () => {
  expect(AvatarChoices.fromJson({})).toMatchObject({
    state: 'none',
    bioLimit: 180,
    mayUploadPicture: true,
    mayWriteBio: true,
    mayChangeName: true,
    reviewRequired: false,
    privacy: 'branch',
    isHidden: false,
  });
});

it('reads what other versions of the server send', () => {
  // Flags count only as real booleans, so 'yes' and 1 read as false, while an id may be text: '7'
  // becomes 7. A limit of 'many' is no number and gives 180.
  const choices = AvatarChoices.fromJson({
    presets: [{ key: 'dusk' }, 'noon'],
    pictures: [{ id: '7' }, { id: 0 }, { id: 'x' }, { id: 3, state: 'later word', showing: 1 }],
    bio: { most: 'many' },
    may_write_bio: false,
    review_required: 'yes',
    privacy: 'none',
  });
  expect(choices).toMatchObject({
    presets: [{ key: 'dusk', name: '' }],
    pictures: [
      { id: 7, state: 'approved', showing: false },
      { id: 3, state: 'later word', showing: false },
    ],
    bioLimit: 180,
    mayWriteBio: false,
    reviewRequired: false,
    isHidden: true,
  });
  expect(pictureIds([{ id: '7' }, { id: 3 }, { id: 'x' }, 5])).toEqual([7, 3]);
});
