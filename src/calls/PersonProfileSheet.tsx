/*
 * Shows a person in a sheet or dialog and carries out the way chosen there. The sheet itself only
 * reports 'message' or 'call' through its close function; open waits for that and then starts the
 * call or goes to the chat. Which buttons appear depends on the rights of the signed-in user.
 */
import type { ReactNode } from 'react';
import CallIcon from '~icons/material-symbols/call-rounded';
import MessageIcon from '~icons/material-symbols/chat-bubble-outline-rounded';
import { PersonPicture } from '../account/pictures/PersonPicture.tsx';
import { usePermissions } from '../account/rights/usePermissions.ts';
import { pendingChatPeer } from '../navigation/pendingChatPeer.ts';
import { Button } from '../ui/controls/Button.tsx';
import { Initial } from '../ui/elements/Initial.tsx';
import { ModalTitle } from '../ui/layout/ModalTitle.tsx';
import { showSheetOrDialog } from '../ui/layout/modals.ts';
import { framePath } from '../ui/pages/PageRoute.ts';
import { Pages } from '../ui/pages/Pages.ts';
import { t } from '../ui/texts/PttLocalizations.ts';
import { CallLauncher } from './CallLauncher.ts';
import styles from './PersonProfileSheet.module.css';
import { useIsOnACall } from './useIsOnACall.ts';

const faceSize = 92;

export interface PersonOnASheet {
  readonly userId: number;
  readonly name: string;
  readonly subtitle: ReactNode;
  /** As `avatarUrlOf` gives it. */
  readonly avatarUrl: string | null;
}

type Way = 'message' | 'call';

/** A small sheet about a colleague, from which to write to them or call them. */
export const PersonProfileSheet = {
  // Closing the sheet without a choice matches neither way, so nothing follows.
  async open(person: PersonOnASheet): Promise<void> {
    const way = await showSheetOrDialog<Way>((close) => <Sheet person={person} onChoose={close} />, {
      isScrollControlled: true,
      showDragHandle: true,
    });
    const { userId, name } = person;
    // Not awaited: open ends while the call is still being confirmed. For a message it ends only
    // after the page is reached and the person handed over.
    if (way === 'call') void CallLauncher.confirmAndCall(name, userId);
    if (way === 'message') {
      await Pages.goTo(framePath);
      // Set after the page change has finished, and left in a shared value for the chat to pick
      // up.
      pendingChatPeer.next({ id: userId, name, system: false, at: 0 });
    }
  },
};

function Sheet({ person, onChoose }: { person: PersonOnASheet; onChoose: (way: Way) => void }) {
  const { name, subtitle, avatarUrl } = person;
  const rights = usePermissions();
  // Changes only the label. The choice is still 'call' and takes the same path through
  // CallLauncher.
  const isOnACall = useIsOnACall();
  // Serves both a person without a picture and as the fallback of PersonPicture, at the same size,
  // so the ring keeps its shape.
  const initial = <Initial name={name} size={faceSize} />;
  return (
    <div className={styles.sheet}>
      <div className={styles.ring}>
        {avatarUrl ? <PersonPicture address={avatarUrl} size={faceSize} fallback={initial} /> : initial}
      </div>
      <ModalTitle className={styles.name}>{name}</ModalTitle>
      <p className={styles.subtitle}>{subtitle}</p>
      <div className={styles.ways}>
        {rights.allows('chat_tab') && rights.privateSend && (
          <Button kind="outlined" icon={<MessageIcon />} onClick={() => onChoose('message')}>
            Message
          </Button>
        )}
        {rights.allows('call_start') && (
          <Button className={styles.call} icon={<CallIcon />} onClick={() => onChoose('call')}>
            {isOnACall ? t('call.goBack') : 'Call'}
          </Button>
        )}
      </div>
    </div>
  );
}
