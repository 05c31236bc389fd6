/**
 * Labels settings in English; these keys must not also appear in the settings that homeTexts
 * carries, or everyText.test.ts fails.
 */
export const settings = {
  communication: 'Communication',
  communicationSubtitle: 'Who can reach you, and when',
  language: 'Language',
  pttHotkeySubtitle: 'The button you hold to talk',
  sosHotkeySubtitle: 'The button that starts an SOS',
  accessoryControls: 'Accessory buttons',
  accessoryControlsSubtitle: 'Choose what each button on your accessory does',
} as const;
