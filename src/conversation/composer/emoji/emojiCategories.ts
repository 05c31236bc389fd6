import Car from '~icons/material-symbols/directions-car-outline-rounded';
import Objects from '~icons/material-symbols/emoji-objects-outline-rounded';
import Body from '~icons/material-symbols/emoji-people-rounded';
import Symbols from '~icons/material-symbols/emoji-symbols-rounded';
import Flag from '~icons/material-symbols/flag-outline-rounded';
import Smile from '~icons/material-symbols/mood-outline-rounded';
import Paw from '~icons/material-symbols/pets-rounded';
import Food from '~icons/material-symbols/restaurant-rounded';
import Ball from '~icons/material-symbols/sports-soccer-rounded';

/** By the standard's numbers. Its group 2 holds only parts of other emoji. */
export const emojiCategories = [
  { index: 0, label: 'Smileys', Icon: Smile },
  { index: 1, label: 'People', Icon: Body },
  { index: 3, label: 'Animals and nature', Icon: Paw },
  { index: 4, label: 'Food and drink', Icon: Food },
  { index: 5, label: 'Travel and places', Icon: Car },
  { index: 6, label: 'Activities', Icon: Ball },
  { index: 7, label: 'Objects', Icon: Objects },
  { index: 8, label: 'Symbols', Icon: Symbols },
  { index: 9, label: 'Flags', Icon: Flag },
];
