/*
 * Serves chat pictures from memory or from the server, and turns whatever goes wrong into a
 * refusal that the caller can show. read tries the memory first, then joins a fetch under way for
 * the same key or starts one. The private fetch judges the answer, and only a picture that may be
 * kept goes into the map that held reads from.
 */
import { fetchMedia, type MediaRequest } from '../../account/requests/fetchMedia.ts';
import type { AccountVisit } from '../../account/visit/AccountVisit.ts';
import { perVisit } from '../../account/visit/perVisit.ts';
import { isTooLargeToDraw } from '../../host/files/isTooLargeToDraw.ts';
import type { ChatMedia } from '../../messages/ChatMedia.ts';
import { type MediaRefusal, mediaRefusalFor } from '../../messages/MediaRefusal.ts';
import { mayBeKept } from '../../messages/mediaOf.ts';
import { InFlight } from '../../network/InFlight.ts';

export type MediaVariant = 'thumb' | 'poster' | 'original';

/**
 * Exactly one of the two is null, so a check of either tells TypeScript about the other.
 */
export type MediaAnswer =
  { readonly bytes: Blob; readonly refusal: null } | { readonly bytes: null; readonly refusal: MediaRefusal };

const mostHeld = 60;
/** In megapixels. Phones take pictures of 50. */
const largestShown = 64;

/** The pictures of an account's chats: each fetched once for all who ask, the latest held in memory. */
export class ChatMediaStore {
  static readonly of = perVisit((visit) => new ChatMediaStore(visit));

  private readonly visit: AccountVisit;
  private readonly pictures = new Map<string, Blob>();
  private readonly fetching = new InFlight<MediaAnswer>();

  private constructor(visit: AccountVisit) {
    this.visit = visit;
    visit.add(() => this.pictures.clear());
  }

  /** At once, if it is in memory. */
  held(media: ChatMedia, variant: MediaVariant = 'poster'): Blob | null {
    return this.pictures.get(keyOf(media, variant)) ?? null;
  }

  /**
   * Never fails. A protected picture is fetched anew each time, which may spend it. One that nobody wants any more when
   * its turn comes is not fetched.
   */
  async read(media: ChatMedia, variant: MediaVariant, isWanted?: () => boolean): Promise<MediaAnswer> {
    const held = this.held(media, variant);
    if (held) return { bytes: held, refusal: null };
    const address = addressOf(media, variant);
    // A record without an address for this variant is refused without a request.
    if (!address) return refused('gone');
    const key = keyOf(media, variant);
    const fetch = async (isWantedByAny: () => boolean) => {
      // Goes by the address, not the variant: a poster that shares the original's address also
      // counts as medium.
      const size = address === media.url ? 'medium' : 'small';
      const answer = await this.fetch(address, { size, isWanted: isWantedByAny });
      if (answer.bytes && mayBeKept(media)) this.hold(key, answer.bytes);
      return answer;
    };
    // Those who ask at the same time share one answer, even for a protected picture. isWantedByAny
    // speaks for all of them, so one who loses interest does not stop the fetch for the rest.
    return this.fetching.share(key, fetch, isWanted);
  }

  private async fetch(address: string, request: MediaRequest): Promise<MediaAnswer> {
    const answer = await fetchMedia(address, { ...request, visit: this.visit });
    if (answer.kind === 'refused') return refused(mediaRefusalFor(answer.code));
    // What was stopped or broke off says nothing about the picture itself, so it is not called
    // gone.
    if (answer.kind !== 'fetched') return refused('couldNotLoad');
    if (answer.bytes.size === 0) return refused('gone');
    // Bytes that arrived whole may still be too many pixels to draw, so this is checked before
    // anyone gets them or they are held.
    if (await isTooLargeToDraw(answer.bytes, largestShown)) return refused('tooLarge');
    return { bytes: answer.bytes, refusal: null };
  }

  private hold(key: string, picture: Blob): void {
    // A Map lists its keys in the order they were added, so the first is the oldest. Looking at a
    // picture does not move it back: the 61st drops the first, however often that was shown.
    const [oldest] = this.pictures.keys();
    if (this.pictures.size >= mostHeld && oldest !== undefined) this.pictures.delete(oldest);
    this.pictures.set(key, picture);
  }
}

const refused = (refusal: MediaRefusal): MediaAnswer => ({ bytes: null, refusal });

/**
 * Each variant counts as a picture of its own towards the limit.
 */
const keyOf = (media: ChatMedia, variant: MediaVariant) => `${media.id}/${variant}`;

function addressOf(media: ChatMedia, variant: MediaVariant): string {
  if (variant === 'original') return media.url;
  // Only a missing poster falls back to the thumbnail; the original has no fallback.
  return variant === 'poster' ? (media.posterUrl ?? media.thumbUrl) : media.thumbUrl;
}
