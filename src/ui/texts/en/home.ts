/**
 * Labels and states for the main page and its tabs. `talkNotAvailable` says in words that the tab
 * cannot be used, and `closeTheWindow` is for a browser, where the page cannot close itself.
 */
export const home = {
  signedInAs: 'Signed in as {name}',
  sections: 'Sections',
  talk: 'Talk',
  talkNotAvailable: 'Talk, not available',
  unread: 'Unread messages',
  news: 'Something is new',
  onAChannel: 'On a channel',
  notOnAChannel: 'Not on a channel',
  joining: 'Joining…',
  linkLost: 'Connection lost',
  tabFailed: 'This page could not be shown. Try again in a moment.',
  closeTheWindow: 'A page cannot close its own window. Close it to leave the app.',
} as const;
