import { useLayoutEffect, useState } from 'react';
import HandIcon from '~icons/material-symbols/front-hand-rounded';
import NobodyIcon from '~icons/material-symbols/group-off-outline-rounded';
import EarClosedIcon from '~icons/material-symbols/hearing-disabled-rounded';
import PersonIcon from '~icons/material-symbols/person-rounded';
import MutedIcon from '~icons/material-symbols/volume-off-rounded';
import { PersonPicture } from '../../account/pictures/PersonPicture.tsx';
import { CustomerFeaturePolicySnapshot } from '../../account/rights/CustomerFeaturePolicySnapshot.ts';
import { mayWhisperOnJoinedChannel } from '../../channel/list/joinedChannelRights.ts';
import type { Participant } from '../../channel/records/Participant.ts';
import { getIt } from '../../services.ts';
import { prefs } from '../../storage/SharedPrefsStorageService.ts';
import { AudioPlayerHelper } from '../../ui/sounds/AudioPlayerHelper.ts';
import { t } from '../../ui/texts/PttLocalizations.ts';
import { useValue } from '../../ui/useValue.ts';
import { TalkPress } from '../button/TalkPress.ts';
import { useHeld } from '../button/useHeld.ts';
import styles from './ParticipantsList.module.css';

/** Who is on the channel and what each of them is doing. Whoever holds a face whispers to that person. */
export function ParticipantsList() {
  const now = useValue(getIt.get('ParticipantsBloc').state);
  const { participants, micStatus, handStatus, whisperStatus, whisperingTo } = now;
  if (participants.length === 0) {
    return (
      <div className={styles.nobody}>
        <NobodyIcon aria-hidden="true" />
        <p>{t('ptt.nobodyHere')}</p>
      </div>
    );
  }
  const mine = prefs().getStringValue('socket_id');
  return (
    <ul className={styles.people}>
      {participants.map((member, place) => {
        const id = member.socketId ?? '';
        return (
          <li key={id || place} className={styles.member}>
            <Face member={member} isMe={id === mine} isTarget={id !== '' && id === whisperingTo} />
            <span className={styles.name}>{member.name}</span>
            {micStatus.get(id) && <MutedIcon role="img" aria-label={t('ptt.floorStatus.muted')} />}
            {!(whisperStatus.get(id) ?? !member.whisperClosed) && (
              <EarClosedIcon role="img" aria-label={t('ptt.takesNoWhispers')} />
            )}
            {(handStatus.get(id) ?? member.handRaised) && (
              <HandIcon className={styles.hand} role="img" aria-label={t('ptt.handUp')} />
            )}
          </li>
        );
      })}
    </ul>
  );
}

interface FaceProps {
  member: Participant;
  isMe: boolean;
  isTarget: boolean;
}

function Face({ member, isMe, isTarget }: FaceProps) {
  const store = prefs();
  const people = getIt.get('ParticipantsBloc');
  const inputs = {
    enabled:
      !isMe &&
      CustomerFeaturePolicySnapshot.fromPrefs(store).allows('whisper') &&
      mayWhisperOnJoinedChannel(store),
    onPressStart() {
      AudioPlayerHelper.playPress();
      people.startWhispering(member.socketId ?? '');
    },
    onPressEnd() {
      AudioPlayerHelper.playRelease();
      people.endWhispering();
    },
    whisperedTo: false,
    blockedBySpeaker: false,
    blockedMessage: null,
    externalActive: false,
  };
  const [press] = useState(() => new TalkPress(inputs, 'ui_whisper'));
  useLayoutEffect(() => press.take(inputs));
  const held = useHeld(press);
  const symbol = <PersonIcon aria-hidden="true" />;
  const address = member.avatarUrl ?? '';
  const picture = /^https?:/.test(address) ? (
    <PersonPicture address={address} size={52} fallback={symbol} />
  ) : (
    symbol
  );
  if (isMe) return <span className={styles.face}>{picture}</span>;
  return (
    <button
      type="button"
      className={styles.face}
      data-target={isTarget || undefined}
      aria-label={t('ptt.whisperTo', { name: member.name?.trim() || t('ptt.someone') })}
      aria-disabled={!inputs.enabled}
      {...held}
    >
      {picture}
    </button>
  );
}
