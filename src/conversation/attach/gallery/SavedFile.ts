/*
 * Lists the received files that are kept for one account, ready to be shown and chosen again. Each
 * is stored under a unique name with a number in front; the list gives back the file's own name
 * and finds an icon by its ending.
 */
import Article from '~icons/material-symbols/article-outline-rounded';
import PlainFile from '~icons/material-symbols/draft-outline-rounded';
import Zip from '~icons/material-symbols/folder-zip-outline-rounded';
import Picture from '~icons/material-symbols/image-outline-rounded';
import Movie from '~icons/material-symbols/movie-outline-rounded';
import Audio from '~icons/material-symbols/music-note-rounded';
import Pdf from '~icons/material-symbols/picture-as-pdf-outline-rounded';
import Slides from '~icons/material-symbols/slideshow-outline-rounded';
import Table from '~icons/material-symbols/table-chart-outline';
import { KeptFiles } from '../../../storage/KeptFiles.ts';
import type { Glyph } from '../../../ui/elements/symbolInstead.tsx';

/** A file that was received in a conversation and opened. */
export interface SavedFile {
  /** Unlike its own name, no other file has it. */
  readonly keptAs: string;
  /** Under its own name. */
  readonly file: File;
  readonly Icon: Glyph;
}

/**
 * The first match wins and case does not matter, so "PLAN.PDF" gets the Pdf icon. Without a match,
 * PlainFile is used.
 */
const icons = [
  [/\.pdf$/i, Pdf],
  [/\.(docx?|rtf|txt|md)$/i, Article],
  [/\.(xlsx?|csv)$/i, Table],
  [/\.pptx?$/i, Slides],
  [/\.(zip|rar|7z|tar|gz)$/i, Zip],
  [/\.(mp3|wav|ogg|m4a|aac)$/i, Audio],
  [/\.(mp4|mov|mkv|webm)$/i, Movie],
  [/\.(jpe?g|png|gif|webp)$/i, Picture],
] as const;

/** Those of one account, the newest first. */
export async function savedFilesOf(scopeId: string): Promise<SavedFile[]> {
  const kept = await new KeptFiles(scopeId, 'received').list();
  return kept.sort((one, other) => other.lastModified - one.lastModified).map(savedFile);
}

function savedFile(kept: File): SavedFile {
  // Removes only the leading digits and their underscore: "17_2024_plan.pdf" becomes
  // "2024_plan.pdf".
  const name = kept.name.replace(/^\d+_/, '');
  // A File cannot be renamed, so a new one wraps the old. Type and time are passed along because
  // they would otherwise become empty and the present moment.
  return {
    keptAs: kept.name,
    file: new File([kept], name, { type: kept.type, lastModified: kept.lastModified }),
    Icon: icons.find(([ending]) => ending.test(name))?.[1] ?? PlainFile,
  };
}
