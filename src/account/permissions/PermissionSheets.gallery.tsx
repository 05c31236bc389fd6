/*
 * Gallery page with buttons that open each permission sheet by hand. The sheets that lead to the
 * settings get a callback that shows a toast, so they can be tried without leaving the page. One
 * example runs `askForTheLocation` against the app's own store and prints its outcome.
 */
import { useState } from 'react';
import { prefs } from '../../storage/SharedPrefsStorageService.ts';
import { Button } from '../../ui/controls/Button.tsx';
import type { GalleryPage } from '../../ui/gallery/GalleryPage.ts';
import { AppNotifications } from '../../ui/toasts/AppNotifications.ts';
import type { AppPermission } from './AppPermission.ts';
import { askForTheLocation } from './askForTheLocation.ts';
import { PermissionSheets } from './PermissionSheets.tsx';

/**
 * Written out by hand, since a union type has no values at run time; a new permission has to be
 * added here to get its button.
 */
const permissions: AppPermission[] = [
  'location',
  'microphone',
  'notifications',
  'nearbyDevices',
  'camera',
  'photos',
];

const settings = () => AppNotifications.instance.info('Here the phone’s settings open.');

/**
 * Gives back a component, not an element, as the examples are. What the person answers is dropped.
 */
const example = (name: string, open: () => Promise<boolean>) => () => (
  <Button kind="outlined" onClick={open}>
    {name}
  </Button>
);

function AskForTheLocation() {
  const [outcome, setOutcome] = useState('not asked');
  return (
    <div style={{ display: 'flex', alignItems: 'center', gap: 16 }}>
      <Button kind="outlined" onClick={async () => setOutcome(await askForTheLocation(prefs()))}>
        Find me
      </Button>
      <output>{outcome}</output>
    </div>
  );
}

export const page: GalleryPage = {
  title: 'PermissionSheets',
  about: 'Says why the app wants to use something, before the device asks.',
  examples: {
    // Opens the explanation alone; the device isn't asked afterwards, whatever the answer.
    Explain: () => (
      <div style={{ display: 'flex', flexWrap: 'wrap', gap: 8 }}>
        {permissions.map((permission) => (
          <Button key={permission} kind="outlined" onClick={() => PermissionSheets.explain(permission)}>
            {permission}
          </Button>
        ))}
      </div>
    ),
    'The whole way': AskForTheLocation,
    'Calls on a locked phone': example('Explain', () => PermissionSheets.explainFullScreenCalls(settings)),
    'Refused for good': example('Guide', () => PermissionSheets.openSettingsGuidance(settings)),
  },
};
