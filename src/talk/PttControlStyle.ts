import { themed } from '../ui/theme/colourRules.ts';

/** The colours of what one handles on the talk screen. */
export const PttControlStyle = {
  surface: themed('#111b16', '#f1f7f1'),
  surfaceHigh: themed('#17241d', '#e7f0e8'),
  accent: themed('#69d978', '#2e9e43'),
  danger: themed('#e85c5c', '#c0392b'),
  /** Under white, in both themes. */
  alarm: '#c62828',
  label: 'var(--on-surface)',
} as const;
