/**
 * Two desktop texts, whose {version} and {key} must be given or the placeholders themselves are
 * shown.
 */
export const desktop = {
  'update.ready': 'Version {version} is downloaded',
  talkTooltip: 'Hold to talk, or hold {key}',
} as const;
