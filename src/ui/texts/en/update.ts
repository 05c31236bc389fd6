/**
 * Offers a new version in English, as a must or as a choice; both messages need {version}, and
 * startTexts carries them so that they are there before the home screen.
 */
export const update = {
  title: 'Update Corvane',
  forceMessage: 'A new version ({version}) is required to continue.',
  optionalMessage: 'Version {version} is available. Update now to get the latest improvements.',
  appStore: 'App Store',
  playStore: 'Google Play',
  appStoreSubtitle: 'Get it from the App Store',
  playStoreSubtitle: 'Get it from Google Play',
  directTitle: 'Direct download',
  directSubtitle: 'Download it and install it yourself',
  noLinks: 'No download links available.',
  remindLater: 'Remind me later',
} as const;
