/*
 * Lines up raising a hand, reacting, the channel's chat and, where `showsPeople` is set, the list
 * of who is here. The hand and the chat look after themselves. A reaction is passed to the parent
 * through `onReact`, while the people button puts `channel` into `pendingPeopleTab`.
 */
import ReactIcon from '~icons/material-symbols/add-reaction-outline-rounded';
import PeopleIcon from '~icons/material-symbols/group-rounded';
import { pendingPeopleTab } from '../../navigation/pendingPeopleTab.ts';
import { t } from '../../ui/texts/PttLocalizations.ts';
import { CircleIconButton } from '../CircleIconButton.tsx';
import { ChannelChatButton } from './ChannelChatButton.tsx';
import { RaiseHandButton } from './RaiseHandButton.tsx';

/** What one can do on a channel besides talking. */
export function TalkActions({ showsPeople, onReact }: { showsPeople: boolean; onReact: () => void }) {
  return (
    <>
      <RaiseHandButton />
      <CircleIconButton label={t('ptt.react')} icon={<ReactIcon />} data-testid="ptt-react" onTap={onReact} />
      <ChannelChatButton />
      {showsPeople && (
        <CircleIconButton
          label={t('ptt.whoIsHere')}
          icon={<PeopleIcon />}
          data-testid="ptt-open-channel-people"
          onTap={() => pendingPeopleTab.next('channel')}
        />
      )}
    </>
  );
}
