/**
 * A name as it came over the channel. Anybody may type another's, so it is no text to show: it is compared as it was
 * sent, and the directory says whose it is (`SessionHooks.nameOver`, `DirectoryNames`).
 */
export interface SentName {
  valueOf(): string;
}
