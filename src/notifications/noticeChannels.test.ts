/*
 * Fails if a channel's name or description still begins with 'notice.', as the bare keys of its
 * texts do.
 */
import { expect, it } from 'vitest';
import { noticeChannels } from './noticeChannels.ts';

it('names every channel, also on the page that reads nothing else before', () => {
  const shown = Object.values(noticeChannels).flatMap(({ name, description }) => [name, description]);
  expect(shown.filter((text) => text.startsWith('notice.'))).toEqual([]);
});
