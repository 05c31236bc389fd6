/*
 * Picks a file's symbol by testing its MIME type against an ordered list of patterns.
 */
import Article from '~icons/material-symbols/article-outline-rounded';
import TextPage from '~icons/material-symbols/description-outline-rounded';
import PlainFile from '~icons/material-symbols/draft-outline-rounded';
import Zip from '~icons/material-symbols/folder-zip-outline-rounded';
import Pdf from '~icons/material-symbols/picture-as-pdf-outline-rounded';
import Slides from '~icons/material-symbols/slideshow-outline-rounded';
import Table from '~icons/material-symbols/table-chart-outline';

/** The first that fits counts: the types of tables and slides say "document" too. */
const icons = [
  [/^application\/pdf$/, Pdf],
  [/^application\/zip$/, Zip],
  [/^text\//, TextPage],
  [/spreadsheet|excel/, Table],
  [/presentation|powerpoint/, Slides],
  [/word|document/, Article],
] as const;

/**
 * A type with both "officedocument" and "spreadsheet" in it gets the table, as that pattern stands
 * before "document". A type that fits none, such as an empty one, gets the plain file.
 */
export const fileIconFor = (mime: string) => icons.find(([type]) => type.test(mime))?.[1] ?? PlainFile;
