/*
 * Draws a row for each person on the channel and turns a hold on a face into a whisper. The list
 * gathers the channel's state, the names and the rights, and hands each row its own few values, so
 * that a row whose values are unchanged can be skipped. A held face starts the whisper through the
 * same bloc that the list listens to, and the target comes back from there as the marked face.
 */
import { memo } from 'react';
import ChatIcon from '~icons/material-symbols/chat-bubble-outline-rounded';
import HandIcon from '~icons/material-symbols/front-hand-rounded';
import NobodyIcon from '~icons/material-symbols/group-off-outline-rounded';
import EarClosedIcon from '~icons/material-symbols/hearing-disabled-rounded';
import PersonIcon from '~icons/material-symbols/person-rounded';
import MutedIcon from '~icons/material-symbols/volume-off-rounded';
import { PersonPicture } from '../../account/pictures/PersonPicture.tsx';
import { CustomerFeaturePolicySnapshot } from '../../account/rights/CustomerFeaturePolicySnapshot.ts';
import { usePermissions } from '../../account/rights/usePermissions.ts';
import { ParticipantsBloc } from '../../channel/bloc/ParticipantsBloc.ts';
import { mayWhisperOnJoinedChannel } from '../../channel/list/joinedChannelRights.ts';
import type { Participant } from '../../channel/records/Participant.ts';
import { DirectoryNames } from '../../messages/DirectoryNames.ts';
import { getIt } from '../../services.ts';
import { prefs } from '../../storage/SharedPrefsStorageService.ts';
import { IconButton } from '../../ui/controls/IconButton.tsx';
import { Pages } from '../../ui/pages/Pages.ts';
import { AudioPlayerHelper } from '../../ui/sounds/AudioPlayerHelper.ts';
import { t } from '../../ui/texts/PttLocalizations.ts';
import { useValue } from '../../ui/useValue.ts';
import { useWhisperHold } from '../../voice/useWhisperHold.ts';
import styles from './ParticipantsList.module.css';

/** Who is on the channel and what each of them is doing. Whoever holds a face whispers to that person. */
export function ParticipantsList() {
  const now = useValue(getIt.get(ParticipantsBloc).state);
  const { participants, micStatus, handStatus, whisperStatus, whisperingTo } = now;
  // It says what everybody is called now, and who is a guest.
  useValue(DirectoryNames.instance.changes);
  // Who may whisper is read anew when the rights change.
  usePermissions();
  // Stays below the hooks: React needs them in the same order on each draw, also when an empty
  // channel fills.
  if (participants.length === 0) {
    return (
      <div className={styles.nobody}>
        <NobodyIcon aria-hidden="true" />
      </div>
    );
  }
  const store = prefs();
  const mine = store.getStringValue('socket_id');
  const policy = CustomerFeaturePolicySnapshot.fromPrefs(store);
  // A whisper needs the leave of both the policy and the joined channel; a private chat needs only
  // that of the policy.
  const mayWhisper = policy.allows('whisper') && mayWhisperOnJoinedChannel(store);
  // A report in the status maps wins over the member's own record, and `??` falls back only where
  // there is none. A reported false takes a hand down even if the record still has it up.
  return (
    <ul className={styles.people}>
      {participants.map((member, place) => {
        // Somebody without a socket id gets an empty one: their place in the list then serves as
        // the key, and `isTarget` leaves them out.
        const id = member.socketId ?? '';
        return (
          <Row
            key={id || place}
            member={member}
            name={DirectoryNames.instance.label(member.userId, member.name)}
            isMe={id === mine}
            isTarget={id !== '' && id === whisperingTo}
            mayWhisper={mayWhisper}
            mayChat={policy.allows('privateChat')}
            isMuted={micStatus.get(id) ?? false}
            takesWhispers={whisperStatus.get(id) ?? !member.whisperClosed}
            hasHandUp={handStatus.get(id) ?? member.handRaised}
          />
        );
      })}
    </ul>
  );
}

interface ParticipantAvatarProps {
  member: Participant;
  name: string;
  isMe: boolean;
  isTarget: boolean;
  mayWhisper: boolean;
}

/**
 * `memo` compares these one by one with `===`. Apart from `member` they are strings and booleans;
 * an object or a function made on each draw would have every row drawn again. `member` must stay
 * the same object while nothing about it changes.
 */
interface RowProps extends ParticipantAvatarProps {
  mayChat: boolean;
  isMuted: boolean;
  takesWhispers: boolean;
  hasHandUp: boolean;
}

/** Hundreds of people report on their links every few seconds: news of one of them draws only that one. */
const Row = memo(function Row({ mayChat, isMuted, takesWhispers, hasHandUp, ...face }: RowProps) {
  // The chat page receives the member's record with the name shown here laid over its own. Nobody
  // is offered a chat with themselves.
  return (
    <li className={styles.member}>
      <ParticipantAvatar {...face} />
      <span className={styles.name}>{face.name}</span>
      {mayChat && !face.isMe && (
        <IconButton
          label={t('ptt.privateChat')}
          icon={<ChatIcon aria-hidden="true" />}
          onClick={() => void Pages.goTo('/chat', { state: { ...face.member, name: face.name } })}
        />
      )}
      {isMuted && <MutedIcon role="img" aria-label={t('ptt.floorStatus.muted')} />}
      {!takesWhispers && <EarClosedIcon role="img" aria-label={t('ptt.takesNoWhispers')} />}
      {hasHandUp && (
        <span className={styles.hand} role="img" aria-label={t('ptt.handUp')}>
          <HandIcon width="100%" height="100%" aria-hidden="true" />
        </span>
      )}
    </li>
  );
});

function ParticipantAvatar({ member, name, isMe, isTarget, mayWhisper }: ParticipantAvatarProps) {
  const people = getIt.get(ParticipantsBloc);
  const enabled = !isMe && mayWhisper;
  // Called for one's own face too, since a hook must not hang on a condition; there `enabled` is
  // false and `held` goes unused.
  const { held } = useWhisperHold({
    enabled,
    onPressStart() {
      AudioPlayerHelper.playPress();
      people.startWhispering(member.socketId ?? '');
    },
    // The end names nobody, unlike the start: the bloc's state has a single `whisperingTo`.
    onPressEnd() {
      AudioPlayerHelper.playRelease();
      people.endWhispering();
    },
  });
  const symbol = <PersonIcon aria-hidden="true" />;
  // `||` and not `??`, because an address of spaces trims to an empty string and must give way as
  // well.
  const address = member.avatarUrl?.trim() || ownPictureFor(member, isMe);
  // Only a web address is drawn as a picture; an empty string or a plain file path gets the
  // symbol.
  const picture = /^https?:/.test(address) ? (
    <PersonPicture address={address} size={52} fallback={symbol} />
  ) : (
    symbol
  );
  // One's own face is no button, so it takes neither focus nor a press.
  if (isMe) return <span className={styles.face}>{picture}</span>;
  // `aria-disabled` leaves the button within reach of the keyboard and of screen readers where
  // whispering is not allowed, which `disabled` would not. A false `isTarget` becomes undefined,
  // so the attribute is left out altogether.
  return (
    <button
      type="button"
      className={styles.face}
      data-target={isTarget || undefined}
      aria-label={t('ptt.whisperTo', { name })}
      aria-disabled={!enabled}
      {...held}
    >
      {picture}
    </button>
  );
}

/** Where the service names no picture for this person's own row, the one that the device knows of stands in. */
function ownPictureFor({ name }: Participant, isMe: boolean): string {
  const store = prefs();
  // The name counts only where there is one, so that a row without a name cannot match an empty
  // stored name.
  const isOwn = isMe || (!!name && name === store.getStringValue('display_name'));
  return (isOwn && store.getStringValue('local_profile_avatar_path')?.trim()) || '';
}
