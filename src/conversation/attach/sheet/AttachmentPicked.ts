/*
 * The result of the attachment panel, told apart by `kind`, so that a receiver who checks it gets
 * the matching payload with its type.
 */
import type { PeerCard } from '../../../messages/PeerCard.ts';
import type { PlaceToSend } from '../../../places/sheet/PlacePicker.ts';
import type { GalleryPick } from '../gallery/GalleryPick.ts';

export type AttachmentPicked =
  | { readonly kind: 'gallery'; readonly pick: GalleryPick }
  /** An `image` is a photo that was just taken. */
  | { readonly kind: 'image' | 'file'; readonly file: File }
  | { readonly kind: 'place'; readonly place: PlaceToSend }
  | { readonly kind: 'card'; readonly card: PeerCard };
