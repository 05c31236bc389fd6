/*
 * Tells whether the app's theme mode is `dark` just now.
 */
import { appThemeController } from '../../ui/theme/appThemeController.ts';
import { useValue } from '../../ui/useValue.ts';

export const useIsDark = (): boolean => useValue(appThemeController.mode) === 'dark';
