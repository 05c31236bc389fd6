/** What the addresses of the app's pages begin with. Whatever else stands under its name is not the app's. */
const ownPlaces = [
  '',
  'auth',
  'change_password',
  'chat',
  'map',
  'new_version',
  'notices',
  'participants',
  'ptt',
  'select',
  'server_setup',
  'settings',
  'sos',
  'sos_speak',
  'splash',
  'teammate_finder',
  'what_your_account_can_do',
];

export const isOwnAddress = (path: string): boolean => ownPlaces.includes(path.split('/')[1] ?? '');
