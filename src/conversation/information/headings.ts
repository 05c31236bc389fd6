/*
 * Names the headings and decides which of them a conversation gets, and in what order.
 */
import type { SharedKind } from '../../chat/requests/searching.ts';
import type { ConversationId } from '../../messages/ConversationId.ts';

export type Heading = 'people' | SharedKind;

export const headingLabels: Record<Heading, string> = {
  people: 'Members',
  pictures: 'Pictures',
  videos: 'Videos',
  files: 'Files',
  links: 'Links',
  voice: 'Voice',
};

/** The page opens on the first. */
export function headingsOf({ scope }: ConversationId, maySeeSharedMedia: boolean): Heading[] {
  const shared: Heading[] = maySeeSharedMedia ? ['pictures', 'videos', 'files', 'links', 'voice'] : [];
  // A private conversation has no heading for members, so without shared media the list is empty
  // and callers must expect no first heading.
  return scope === 'private' ? shared : ['people', ...shared];
}
