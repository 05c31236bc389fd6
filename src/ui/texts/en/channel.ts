/**
 * Labels for the page where a name is entered and a channel chosen, including the case of an empty
 * list.
 */
export const channel = {
  title: 'Channel selection',
  subtitle: 'Enter your name and choose one of the available channels.',
  nameLabel: 'Your name',
  noChannels: 'No channels are available.',
  chooseChannel: 'You must choose a channel.',
  join: 'Join channel',
} as const;
