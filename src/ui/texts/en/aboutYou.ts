/**
 * What the form for your own name and your few words about yourself can say: labels, refusals and
 * notes. Having no placeholders, the texts can be shown without values, but the limits in them,
 * such as "at least two letters", are fixed words that must change together with the check they
 * explain. "Unreachable" blames the connection, "Refused" the name or words sent, "NotAllowed" a
 * manager's setting; mixing them sends people to the wrong remedy. `bioOffNameYours` promises the
 * name can still be changed, so it fits only where that is true.
 */
export const aboutYou = {
  nameTooShort: 'A name needs at least two letters.',
  nameTooLong: 'That name is too long.',
  nameBadSigns: 'A name cannot contain < or >.',
  nameUnreachable:
    'Could not reach the server, so your name was not saved. Check your connection and try again.',
  nameNotAllowed: 'A manager sets the name you are known by here.',
  nameRefused: 'That name could not be saved. Try a different one.',
  bioNotAllowed: 'A manager has turned off writing about yourself here.',
  bioUnreachable: 'Could not reach the server, so this was not saved. Check your connection and try again.',
  bioRefused: 'That could not be saved. Try again in a moment.',
  name: 'Your name',
  nameSetForYou:
    'A manager sets the name you are known by here, so there is nothing to change. It is shown above exactly as your colleagues see it.',
  nameHint: 'The name people call you',
  bio: 'A few words about you',
  bioOffNameYours:
    'A manager has turned this off here, so there is nothing to write. Your name is still yours to change.',
  bioOff: 'A manager has turned this off here, so there is nothing to write.',
  bioHint: 'What you do here. Gate two, night shift.',
  checkedWithName: 'A manager reads this before your colleagues do, and looks at a new name as well.',
  checked: 'A manager reads this before your colleagues do.',
  preview: 'This is what your colleagues see',
} as const;
