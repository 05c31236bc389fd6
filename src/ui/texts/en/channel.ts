export const channel = {
  title: 'Channel selection',
  subtitle: 'Enter your name and choose one of the available channels.',
  nameLabel: 'Your name',
  noChannels: 'No channels are available.',
  chooseChannel: 'You must choose a channel.',
  joinTimeout: 'Joining channel timed out. Please try again.',
  joinFailed: 'Could not join channel. Please try again.',
  joining: 'Joining...',
  join: 'Join channel',
} as const;
