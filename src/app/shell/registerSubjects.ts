import { ChannelListRepository } from '../../account/channels/ChannelListRepository.ts';
import { getIt } from '../../services.ts';
import { prefs } from '../../storage/SharedPrefsStorageService.ts';
import { subjects } from '../subjects.ts';

/** Adds to the container what nobody needs before they are signed in. Called again, it changes nothing. */
export function registerSubjects(): void {
  if (getIt.has(ChannelListRepository)) return;
  for (const subject of Object.values(subjects)) subject.register?.(prefs());
}
