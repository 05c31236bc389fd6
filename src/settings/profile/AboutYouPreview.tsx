/*
 * Draws the card at the top of the profile sheet from what is typed at the moment, so the person
 * sees the effect before saving. It holds no state of its own.
 */
import type { ReactNode } from 'react';
import { UserHandle } from '../../ui/elements/UserHandle.tsx';
import { t } from '../../ui/texts/PttLocalizations.ts';
import styles from './AboutYouPreview.module.css';
import { ChangePictureButton } from './ChangePictureButton.tsx';

/**
 * The facts that the sheet passes through unchanged; name and bio come separately because they are
 * being edited.
 */
export interface PreviewFacts {
  handle: string;
  role: string;
  team: string;
  avatar: ReactNode;
  onChangePicture: () => void;
}

/** The person as colleagues will see them. */
export function AboutYouPreview(props: PreviewFacts & { name: string; bio: string }) {
  const { name, bio, handle, role, team, avatar, onChangePicture } = props;
  // Blank parts drop out together with their separator: role 'Cook ' with an empty team gives just
  // 'Cook'.
  const place = [role.trim(), team.trim()].filter(Boolean).join('  ·  ');
  return (
    <div className={styles.preview}>
      <ChangePictureButton onTap={onChangePicture}>{avatar}</ChangePictureButton>
      <p className={styles.name} data-empty={!name || undefined}>
        {name || t('aboutYou.name')}
      </p>
      <UserHandle handle={handle} size={13} copyable />
      {place && <p className={styles.place}>{place}</p>}
      {bio && <p className={styles.bio}>{bio}</p>}
      <small>{t('aboutYou.preview')}</small>
    </div>
  );
}
