import { pushPage } from '../../ui/pages/pushPage.ts';
import { PlaceScreen, type PlaceScreenProps } from './PlaceScreen.tsx';

/** Ends when the page is closed. */
export function openPlace(props: PlaceScreenProps): Promise<void> {
  return pushPage(() => <PlaceScreen {...props} />, { name: 'place' });
}
