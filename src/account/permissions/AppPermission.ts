/** What the app asks the person's device for. Each has its texts under `permission.`. */
export type AppPermission =
  'location' | 'microphone' | 'notifications' | 'nearbyDevices' | 'camera' | 'photos';
