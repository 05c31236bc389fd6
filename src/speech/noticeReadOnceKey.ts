/** The mark that a notice has been read aloud, by whichever way it came. Empty for a notice without an id. */
export function noticeReadOnceKey(noticeId: string): string {
  const bare = noticeId
    .trim()
    .replace(/^notice-/, '')
    .trim();
  return bare && `notice:${bare}`;
}
