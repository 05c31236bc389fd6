import { PersonPictureStore } from '../../account/pictures/PersonPictureStore.ts';
import { MyAccount } from '../../account/profile/MyAccount.ts';
import { OwnProfileSignal } from '../../account/profile/OwnProfileSignal.ts';

/** Every place that shows the own picture, or lists the own pictures, reads anew. */
export function ownPictureChanged(): void {
  PersonPictureStore.instance.somebodyChangedTheirPicture(MyAccount.instance.standing.value.userId);
  OwnProfileSignal.changed();
}
