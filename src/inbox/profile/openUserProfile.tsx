import { BaseResponsiveFramework } from '../../ui/layout/AppResponsive.ts';
import { showDialog } from '../../ui/layout/modals.ts';
import { pushPage } from '../../ui/pages/pushPage.ts';
import { type ProfileRequest, PublicProfilePage } from './PublicProfilePage.tsx';

/** A colleague's public card: a page on a phone, a dialog where there is room. Resolves when it is closed. */
export function openUserProfile(request: ProfileRequest): Promise<void> {
  if (BaseResponsiveFramework.isSmallThanTablet()) {
    return pushPage((close) => <PublicProfilePage {...request} asDialog={false} close={close} />);
  }
  return showDialog((close) => <PublicProfilePage {...request} asDialog close={close} />, {
    maxWidth: 440,
    barrierColor: 'rgb(0 0 0 / 62%)',
  });
}
