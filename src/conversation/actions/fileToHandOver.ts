/*
 * Turns what a message carries into a named, typed File. A video's bytes are looked for among the
 * visit's kept videos, anything else is fetched, and both ways end in a Blob or null. The name and
 * type are then worked out from the message alone.
 */
import { fetchMedia } from '../../account/requests/fetchMedia.ts';
import type { AccountVisit } from '../../account/visit/AccountVisit.ts';
import { KeptVideos } from '../../media/videos/KeptVideos.ts';
import { wantedVideoOf } from '../../media/videos/wantedVideoOf.ts';
import type { ChatMessage } from '../../messages/ChatMessage.ts';
import { attachmentPath, isVideo, picturePath } from '../../messages/mediaOf.ts';

export const hasFileToHandOver = (message: ChatMessage): boolean =>
  message.hasImage || isVideo(message) || Boolean(message.media?.url);

const endings: Record<string, string> = { image: 'jpg', video: 'mp4', voice: 'm4a' };

/** The whole of what a message carries, for another app. Null when it could not be fetched. */
export async function fileToHandOver(visit: AccountVisit, message: ChatMessage): Promise<File | null> {
  // The video test comes first, so a video that also has an image gives the video and not the
  // picture.
  const bytes = await (isVideo(message) ? theVideoItself(visit, message) : fetched(visit, message));
  // Looked at after the wait, because the visit may end while the bytes are on their way. An empty
  // Blob counts as nothing.
  if (!bytes?.size || visit.isOver) return null;
  const type = message.attachment?.mime || (message.hasImage ? 'image/jpeg' : '');
  return new File([bytes], nameToHandOver(message), { type });
}

async function theVideoItself(visit: AccountVisit, message: ChatMessage): Promise<Blob | null> {
  const videos = KeptVideos.of(visit);
  const wanted = wantedVideoOf(message);
  return (await videos.eitherSizeOf(message.id, wanted.size)) ?? videos.want(wanted);
}

async function fetched(visit: AccountVisit, message: ChatMessage): Promise<Blob | null> {
  const answer = await fetchMedia(message.hasImage ? picturePath(message) : attachmentPath(message), {
    visit,
    size: message.hasImage ? 'medium' : 'long',
    name: message.media?.name,
  });
  return answer.kind === 'fetched' ? answer.bytes : null;
}

function nameToHandOver({ id, media, attachment, hasImage }: ChatMessage): string {
  const name = media?.name.trim() ?? '';
  // "my trip(1).jpg" becomes "my_trip_1_.jpg"; letters outside plain A to Z turn into underscores
  // too. A name without a dot is not used at all.
  if (name.includes('.')) return name.replace(/[^\w.-]/g, '_');
  const kind = media?.kind ?? (hasImage ? 'image' : attachment?.kind) ?? '';
  // A voice message with the id 12 ends in "12.m4a"; a kind without an entry in `endings` gets
  // "bin".
  return `corvane_${id}.${endings[kind] ?? 'bin'}`;
}
