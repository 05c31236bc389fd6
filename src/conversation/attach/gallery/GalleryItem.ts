import { type LibraryItem, photoLibraryChannel } from '../../../host/channels/photoLibraryChannel.ts';
import { videoToolsFor } from '../../../media/preparing/videoToolsFor.ts';

/** A picture or a video that can be chosen. */
export interface GalleryItem extends LibraryItem {
  thumbnail(): Promise<Blob | null>;
  file(): Promise<File | null>;
}

export function itemOfTheLibrary(item: LibraryItem): GalleryItem {
  return {
    ...item,
    thumbnail: () => photoLibraryChannel.thumbnail(item.id),
    file: () => photoLibraryChannel.file(item.id),
  };
}

/** For what a browser's file picker gave. The same file picked twice is one item. */
export function itemOfAFile(file: File): GalleryItem {
  const isVideo = file.type.startsWith('video/');
  return {
    id: `${file.name}/${file.size}/${file.lastModified}`,
    isVideo,
    durationMs: 0,
    thumbnail: async () => (isVideo ? videoToolsFor(file).frame(0) : file),
    file: async () => file,
  };
}
