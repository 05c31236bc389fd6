import { AccountVisit } from '../account/visit/AccountVisit.ts';
import { KeptVideos } from './videos/KeptVideos.ts';
import { VoiceStore } from './voice/playing/VoiceStore.ts';

/** On a full device, what can be fetched again goes, one by one. Files that the person has received stay. */
export async function giveWay(): Promise<boolean> {
  const visit = AccountVisit.current.value;
  return (await KeptVideos.of(visit).giveWay()) || VoiceStore.of(visit).giveWay();
}
