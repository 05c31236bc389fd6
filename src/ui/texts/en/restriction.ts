/**
 * Tells in English what a restriction forbids and how long it lasts; one and many have separate
 * keys, and both keep {n}.
 */
export const restriction = {
  cannot: 'While this lasts you cannot: {what}.',
  restWorks: 'Everything else works as usual, and you can still be reached by the people you work with.',
  permanent: 'This does not end.',
  ended: 'This has ended.',
  until: 'Until {date} at {time} · {left}',
  hourLeft: '{n} hour left',
  hoursLeft: '{n} hours left',
  minuteLeft: '{n} minute left',
  minutesLeft: '{n} minutes left',
} as const;
