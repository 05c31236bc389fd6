import type { EmojiData, EmojiDetails } from 'frimousse';
import { emojiCategories } from './emojiCategories.ts';

// Later ones are empty boxes on many phones.
const newestVersion = 15;

/** The emoji come with the app: the panel works without a network, and asks no other server. */
export async function loadEmoji(): Promise<EmojiData> {
  const { default: all } = await import('emoji-picker-element-data/en/emojibase/data.json');
  return {
    locale: 'en',
    categories: emojiCategories,
    skinTones: {
      light: 'Light skin tone',
      'medium-light': 'Medium-light skin tone',
      medium: 'Medium skin tone',
      'medium-dark': 'Medium-dark skin tone',
      dark: 'Dark skin tone',
    },
    emojis: all
      .filter(({ version }) => version <= newestVersion)
      .map(({ emoji, group, annotation, version, tags, skins }) => ({
        emoji,
        category: group,
        label: annotation,
        version,
        tags: tags ?? [],
        skins: skins && byTone(emoji, skins),
      })),
  };
}

function byTone(plain: string, skins: readonly { emoji: string; tone: unknown }[]): EmojiDetails['skins'] {
  const inTone = (wanted: number) => skins.find(({ tone }) => tone === wanted)?.emoji ?? plain;
  return {
    light: inTone(1),
    'medium-light': inTone(2),
    medium: inTone(3),
    'medium-dark': inTone(4),
    dark: inTone(5),
  };
}
