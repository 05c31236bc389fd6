import { useState } from 'react';
import { useIsDark } from '../places/map/useIsDark.ts';

/** The map follows the theme. The person's own choice holds until the theme changes. */
export function useNight(): [isNight: boolean, toggle: () => void] {
  const isDark = useIsDark();
  const [shown, setShown] = useState({ isDark, isNight: isDark });
  if (shown.isDark !== isDark) setShown({ isDark, isNight: isDark });
  return [shown.isNight, () => setShown({ isDark, isNight: !shown.isNight })];
}
