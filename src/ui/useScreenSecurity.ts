import { useLayoutEffect } from 'react';
import { ScreenSecurity } from '../host/ScreenSecurity.ts';

/** Says, for as long as a screen is mounted, whether it must be kept out of captures. */
export function useScreenSecurity(key: string, { secure }: { secure: boolean }): void {
  useLayoutEffect(() => {
    ScreenSecurity.instance.request(key, secure);
    return () => ScreenSecurity.instance.release(key);
  }, [key, secure]);
}
