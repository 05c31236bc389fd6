import { bareNoticeId } from '../messages/bareNoticeId.ts';

/** The mark that a notice has been read aloud, by whichever way it came. Empty for a notice without an id. */
export function noticeReadOnceKey(noticeId: string): string {
  const bare = bareNoticeId(noticeId);
  return bare && `notice:${bare}`;
}
