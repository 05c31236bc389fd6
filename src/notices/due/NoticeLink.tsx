/*
 * Draws the button that opens a notice's link. The dialog and the standing notices include it
 * unconditionally, so the check for a usable link is made here.
 */
import LinkIcon from '~icons/material-symbols/link-rounded';
import { Button } from '../../ui/controls/Button.tsx';
import type { NoticeItemEntity } from '../NoticeItemEntity.ts';
import { aLinkWorthOpening, openANoticeLink } from '../openANoticeLink.ts';

/** Nothing where the notice leads nowhere. */
export function NoticeLink({ notice: { customLink } }: { notice: NoticeItemEntity }) {
  if (!aLinkWorthOpening(customLink)) return null;
  return (
    <Button kind="outlined" icon={<LinkIcon />} onClick={() => openANoticeLink(customLink)}>
      Open link
    </Button>
  );
}
