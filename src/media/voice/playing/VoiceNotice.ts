import { PersonPictureStore } from '../../../account/pictures/PersonPictureStore.ts';
import type { AccountVisit } from '../../../account/visit/AccountVisit.ts';
import { perVisit } from '../../../account/visit/perVisit.ts';
import { voiceServiceChannel } from '../../../host/channels/voiceServiceChannel.ts';
import type { VoiceTrack } from '../../../messages/VoiceTrack.ts';
import { drawAFaceFor } from './drawAFaceFor.ts';

/** The picture that the phone's player shows for a sender: their own, or one drawn from their name. */
export class VoiceNotice {
  static readonly of = perVisit((visit) => new VoiceNotice(visit));

  private readonly visit: AccountVisit;
  private readonly pictures = new Map<number, string>();
  private readonly beingMade = new Set<number>();

  private constructor(visit: AccountVisit) {
    this.visit = visit;
  }

  async artFor(track: VoiceTrack): Promise<void> {
    const { senderId } = track;
    if (senderId <= 0 || this.beingMade.has(senderId)) return;
    this.beingMade.add(senderId);
    // Without a picture the note plays all the same.
    const art = this.pictures.get(senderId) ?? (await this.pictureFor(track).catch(() => null));
    this.beingMade.delete(senderId);
    if (!art || this.visit.isOver) return;
    await voiceServiceChannel.artForSender(senderId, art);
  }

  private async pictureFor({ avatar, mine, title, senderId }: VoiceTrack): Promise<string> {
    const found = avatar ? await PersonPictureStore.instance.read(avatar) : 'none';
    const picture = found instanceof Blob ? found : await drawAFaceFor(mine ? 'You' : title, senderId);
    const art = await dataAddressOf(picture);
    // Where theirs can't be had now, the sender's next note asks again.
    if (found !== 'notNow') this.pictures.set(senderId, art);
    return art;
  }
}

function dataAddressOf(picture: Blob): Promise<string> {
  return new Promise((resolve, reject) => {
    const reader = new FileReader();
    reader.onload = () => resolve(String(reader.result));
    reader.onerror = reject;
    reader.readAsDataURL(picture);
  });
}
