/*
 * Draws a round face of a given size, hidden from screen readers, so whatever stands around it has
 * to say the name.
 */
import { avatarUrlOf } from '../../account/pictures/avatarUrlOf.ts';
import { PersonPicture } from '../../account/pictures/PersonPicture.tsx';
import { initialOf } from '../../ui/elements/initialOf.ts';
import styles from './PersonFace.module.css';

interface PersonFaceProps {
  userId: number;
  name: string;
  hasAvatar: boolean;
  /** Width and height in pixels. */
  size: number;
}

/** A person's round picture, or their initial. */
export function PersonFace({ userId, name, hasAvatar, size }: PersonFaceProps) {
  // Without an avatar no address is made, and the initial is drawn directly. With one, the same
  // initial is handed on as the picture's fallback.
  const address = hasAvatar ? avatarUrlOf({ userId, hasAvatar }) : null;
  const initial = initialOf(name);
  // The letter grows with the circle but stays at 9 pixels or more: a size of 30 gives 12.6, while
  // 20 would give 8.4 and is raised to 9.
  return (
    <span
      className={styles.face}
      style={{ width: size, height: size, fontSize: Math.max(size * 0.42, 9) }}
      aria-hidden="true"
    >
      {address ? <PersonPicture address={address} size={size} fallback={initial} /> : initial}
    </span>
  );
}
