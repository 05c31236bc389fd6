/** A notice is "12" in some of the server's words and "notice-12" in others. */
export const bareNoticeId = (id: string): string =>
  id
    .trim()
    .replace(/^notice-/, '')
    .trim();
