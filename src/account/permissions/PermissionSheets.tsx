/*
 * Shows a sheet or dialog that says why the app needs something, and resolves to whether the
 * person agreed. Each entry of `PermissionSheets` fills in the icon and texts and goes through
 * `ask`; those that lead to the settings go through `askThen`, which runs the given action after a
 * yes. A sheet with `until` also holds `WhenAllowed`, which closes it with a yes once the
 * permission turns out to be granted. The answer is about the sheet: a yes pressed there doesn't
 * prove that the device allows anything.
 */
import { type ComponentType, type SVGProps, useEffect } from 'react';
import { fromEvent, merge } from 'rxjs';
import DevicesOther from '~icons/material-symbols/devices-other-rounded';
import LocationOn from '~icons/material-symbols/location-on-rounded';
import Mic from '~icons/material-symbols/mic-rounded';
import Notifications from '~icons/material-symbols/notifications-rounded';
import PhotoCamera from '~icons/material-symbols/photo-camera-rounded';
import PhotoLibrary from '~icons/material-symbols/photo-library-rounded';
import RingVolume from '~icons/material-symbols/ring-volume-rounded';
import { appCameBack } from '../../host/appLifecycle.ts';
import { inAndroidHost } from '../../host/inAndroidHost.ts';
import { Button } from '../../ui/controls/Button.tsx';
import { ModalTitle } from '../../ui/layout/ModalTitle.tsx';
import { showSheetOrDialog } from '../../ui/layout/modals.ts';
import { t } from '../../ui/texts/PttLocalizations.ts';
import type { AppPermission } from './AppPermission.ts';
import { devicePermissions } from './devicePermissions.ts';
import styles from './PermissionSheets.module.css';

interface PermissionSheet {
  icon: ComponentType<SVGProps<SVGSVGElement>>;
  title: string;
  body: string;
  confirm: string;
  /** What the question is for, where it answers itself once the person has allowed that in the settings. */
  until?: AppPermission;
}

/**
 * As a `Record` over the union, it fails to compile when a new permission has no icon.
 */
const icons: Record<AppPermission, PermissionSheet['icon']> = {
  location: LocationOn,
  microphone: Mic,
  notifications: Notifications,
  nearbyDevices: DevicesOther,
  camera: PhotoCamera,
  photos: PhotoLibrary,
};

/** Why the app wants something of the device, before the device itself asks. Closing a sheet counts as no. */
export const PermissionSheets = {
  // Both texts are looked up by the permission's name, so a new permission needs a `title` and a
  // `reason` under that name.
  explain: (permission: AppPermission): Promise<boolean> =>
    ask({
      icon: icons[permission],
      title: t(`permission.${permission}.title`),
      body: t(`permission.${permission}.reason`),
      confirm: t('permission.continue'),
      until: permission,
    }),

  // Has no `until`: full-screen calls are no `AppPermission`, so there is no status to look at
  // when the person comes back.
  explainFullScreenCalls: (openSettings: () => unknown): Promise<boolean> =>
    askThen(openSettings, {
      icon: RingVolume,
      title: t('permission.fullScreenCalls.title'),
      body: t('permission.fullScreenCalls.reason'),
      confirm: t('action.openSettings'),
    }),

  /** For a location that only the settings can allow now. A page can't open them. */
  openSettingsGuidance: (openSettings: () => unknown): Promise<boolean> =>
    inAndroidHost
      ? askThen(openSettings, {
          icon: icons.location,
          title: t('permission.location.title'),
          body: t('permission.blocked'),
          confirm: t('action.openSettings'),
        })
      : PermissionSheets.browserGuidance('location'),

  /** Where the browser keeps what a page may use. */
  browserGuidance: (permission: AppPermission): Promise<boolean> =>
    ask({
      icon: icons[permission],
      title: t(`permission.${permission}.title`),
      body: t('permission.blockedInBrowser'),
      confirm: t('permission.allowedNow'),
    }),
};

/**
 * The action runs only after a yes, and its result isn't waited for. True therefore means that the
 * person agreed to go to the settings, not that anything was changed there.
 */
async function askThen(action: () => unknown, sheet: PermissionSheet): Promise<boolean> {
  const agreed = await ask(sheet);
  if (agreed) action();
  return agreed;
}

/**
 * Draws nothing; it is a component so that its subscription lives exactly as long as the sheet
 * that holds it.
 */
function WhenAllowed({ permission, then }: { permission: AppPermission; then: () => void }) {
  useEffect(() => {
    // The person may return from the phone's settings or from another browser window, so both
    // signals are heard. The status is read anew each time, and the sheet stays open while it
    // isn't `granted`.
    const returns = merge(appCameBack, fromEvent(window, 'focus')).subscribe(async () => {
      if ((await devicePermissions.status(permission)) === 'granted') then();
    });
    // Without this, a closed sheet would go on asking for the status at every return. It also runs
    // before a new subscription when `then` changes, which is a new function each time the sheet
    // is drawn.
    return () => returns.unsubscribe();
  }, [permission, then]);
  return null;
}

/**
 * The icon is renamed because JSX takes a lower-case tag for an HTML element.
 */
async function ask({ icon: Icon, title, body, confirm, until }: PermissionSheet): Promise<boolean> {
  const answer = await showSheetOrDialog<boolean>(
    (close) => (
      <div className={styles.sheet}>
        {until && <WhenAllowed permission={until} then={() => close(true)} />}
        <Icon className={styles.icon} aria-hidden="true" />
        <ModalTitle className={styles.title}>{title}</ModalTitle>
        <p className={styles.body}>{body}</p>
        <Button wide onClick={() => close(true)}>
          {confirm}
        </Button>
        <Button kind="text" onClick={() => close(false)}>
          {t('permission.notNow')}
        </Button>
      </div>
    ),
    { showDragHandle: true, isScrollControlled: true },
  );
  // A sheet that was closed without a button brings no value, which becomes false; a real `false`
  // passes through unchanged.
  return answer ?? false;
}
