/**
 * The folders of `src/`, from the ground up: each imports only those before it, types included. Where a folder seems
 * to need a later one, the small thing they share moves down, or the later one hands it in.
 */
export const layers = [
  'host', // what only the phone can do, with an honest answer for browsers
  'storage', // settings, secure values, the database, an account's files
  'network', // endpoints, retries, the offline queue, polls, readers of outside data
  'ui', // themes, texts, layout, pages and sheets, sound cues, shared elements
  'account', // servers, sign-in, sessions, rights, requests with the session
  'reporting', // reporters, telemetry, updates
  'voice', // where the sound goes, the phone's talk service
  'channel', // the signalling session with its sound, live events, SOS
  'diagnostics', // the row log, the support session
  'messages', // the records and words of chat and alerts
  'navigation', // what is asked to open, and what is on screen
  'notifications', // system notifications, Do Not Disturb, the emergency tone
  'media', // pictures, videos, files and voice notes
  'userReports', // what a person reports to their managers
  'places', // map tiles, places, observations
  'chat', // the chat service, its caches and its sending
  'speech', // reading aloud
  'calls', // calls and channel invitations
  'people', // the directory
  'notices', // the operators' notices, account events
  'alerts', // what tells a person that something came
  'conversation', // one open conversation
  'inbox', // the chat tab and its pages
  'talk', // the talk screen, the SOS pages
  'map', // the team map, the finder
  'keys', // talk and SOS keys, accessories, shaking
  'headset', // headset tests, the support check
  'entry', // entry, sign-in, password, waiting
  'settings', // the settings
  'home', // the frame with its tabs
  'app', // start-up, the list of subjects, router and guard
  'lives', // random lives of several people, each with a whole app: tests only
];

/** Where programs begin. They stand above all folders; every other file at the top of `src/` stands below them all. */
export const entries = ['src/main.tsx', 'src/serviceWorker.ts', 'src/unseen.ts'];

/** Tests, what only they use, and the gallery are not shipped. They may import anything. */
export function isProduct(path: string): boolean {
  return path.startsWith('src/') && !/\.(test|fixture|gallery)(\.[^/]+)?$|^src\/ui\/gallery\//.test(path);
}
