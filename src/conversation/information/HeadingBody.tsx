/*
 * Chooses what stands under one heading: a sign of waiting, a note that loading failed, a note
 * that there is nothing, or the list itself. The choice is made from the state at each drawing,
 * and the order of the checks matters: a list with entries stays visible while it is asked for
 * again.
 */
import Offline from '~icons/material-symbols/cloud-off-outline-rounded';
import People from '~icons/material-symbols/groups-outline-rounded';
import Media from '~icons/material-symbols/perm-media-outline-rounded';
import { Button } from '../../ui/controls/Button.tsx';
import { CenteredNote } from '../../ui/elements/CenteredNote.tsx';
import { Waiting } from '../../ui/elements/Waiting.tsx';
import type { ThreadInputs } from '../thread/ChatThread.ts';
import type { InformationState } from './ChatInformation.ts';
import type { Heading } from './headings.ts';
import type { SharedActions } from './SharedActions.ts';
import { SharedPictures } from './SharedPictures.tsx';
import { SharedRows } from './SharedRows.tsx';
import { WhoIsInThisChat } from './WhoIsInThisChat.tsx';

interface HeadingBodyProps {
  heading: Heading;
  state: InformationState;
  actions: SharedActions;
  onPerson: ThreadInputs['openPerson'];
  onRetry: () => void;
}

export function HeadingBody({ heading, state, actions, onPerson, onRetry }: HeadingBodyProps) {
  const { members, shared, about, loading } = state;
  const known = heading === 'people' ? members : shared[heading];
  // An empty list waits too, so a repeat does not claim that there is nothing before its answer is
  // in.
  if (!known?.length && loading.includes(heading)) {
    return <Waiting />;
  }
  // Missing and not under way is what a first load without a result leaves behind. An empty list
  // is known and passes this check.
  if (!known) {
    return (
      <CenteredNote icon={Offline} body="This could not be loaded.">
        <Button kind="text" onClick={onRetry}>
          Try again
        </Button>
      </CenteredNote>
    );
  }
  if (heading === 'people') {
    if (!members?.length) return <CenteredNote icon={People} body="Nobody is in this conversation yet." />;
    // The purpose comes from a request of its own, so the members can be drawn before it is there.
    return <WhoIsInThisChat members={members} purpose={about?.about.trim() ?? ''} onPerson={onPerson} />;
  }
  const areTiles = heading === 'pictures' || heading === 'videos';
  // A tile needs a media record, a row can do without. The filter runs before the check for an
  // empty list, so that pictures which cannot be drawn end in the note and not in a blank page.
  const messages = (shared[heading] ?? []).filter(({ media }) => !areTiles || media);
  if (messages.length === 0) {
    return <CenteredNote icon={Media} body={`No ${heading} in this conversation yet`} />;
  }
  if (areTiles) return <SharedPictures {...{ messages, actions }} />;
  return <SharedRows kind={heading} {...{ messages, actions }} />;
}
