/*
 * Draws one size of a chat's picture in its stages: the blurred preview, a spinner while it is
 * wanted, then the picture or the words of a refusal. OnePicture decides whether the picture is
 * wanted, and `useAnswer` reads it from the account's store, keeps the answer and tries again when
 * loading failed. A picture that arrives but cannot be drawn takes the same way, since `onError`
 * writes a refusal into the same answer.
 */
import { useEffect, useEffectEvent, useRef, useState } from 'react';
import { skip, take } from 'rxjs';
import { BlobImage } from '../../../account/pictures/BlobImage.tsx';
import { AccountVisit } from '../../../account/visit/AccountVisit.ts';
import { WaitingToSend } from '../../../chat/WaitingToSend.ts';
import {
  ChatMediaStore,
  type MediaAnswer,
  type MediaVariant,
} from '../../../media/fetching/ChatMediaStore.ts';
import type { ChatMedia } from '../../../messages/ChatMedia.ts';
import { type MediaRefusal, mediaRefusalFor } from '../../../messages/MediaRefusal.ts';
import { isSpentByItsBubble } from '../../../messages/mediaOf.ts';
import { Spinner } from '../../../ui/controls/Spinner.tsx';
import { useIsNear } from '../../../ui/useIsNear.ts';
import { useValue } from '../../../ui/useValue.ts';
import { BlurredPreview } from './BlurredPreview.tsx';
import styles from './ChatMediaImage.module.css';
import type { Box } from './pictureBoxFor.ts';
import { refusalWords } from './refusalWords.ts';

interface ChatMediaImageProps {
  media: ChatMedia;
  variant: MediaVariant;
  fit?: 'cover' | 'contain';
  /** Empty where what is around it has the name. */
  alt?: string;
  onRefused?: ((refusal: MediaRefusal) => void) | undefined;
  /** Told once it is drawn, with its size in pixels. */
  onDrawn?: ((size: Box) => void) | undefined;
}

/** One size of a chat's picture, filling its parent. It is fetched once, and a small one only when it comes near. */
export function ChatMediaImage(props: ChatMediaImageProps) {
  // The key ties the state to one picture in one size. Another id or variant mounts a new
  // OnePicture, so no answer and no count of tries carries over.
  return <OnePicture key={`${props.media.id}/${props.variant}`} {...props} />;
}

function OnePicture({ media, variant, fit = 'cover', alt = '', onRefused, onDrawn }: ChatMediaImageProps) {
  const [isNear, watch] = useIsNear();
  // Neither a refused picture nor the thumb of one for which `isSpentByItsBubble` holds is asked
  // for. The latter stays at its preview, without a spinner, unless the store already holds its
  // bytes.
  const mayBeFetched = !media.refused && !(variant === 'thumb' && isSpentByItsBubble(media));
  const isWanted = mayBeFetched && (isNear || variant === 'original');
  const [answer, setAnswer] = useAnswer(media, variant, isWanted);
  const refusal = media.refused ? mediaRefusalFor(media.refused) : answer?.refusal;

  // An effect event calls the newest `onRefused` without being a dependency. A parent that passes
  // a new function on each render is therefore not told the same refusal again, nor is it after a
  // retry that ends in the same one.
  const tell = useEffectEvent((why: MediaRefusal) => onRefused?.(why));
  useEffect(() => {
    if (refusal) tell(refusal);
  }, [refusal]);

  function draw() {
    if (refusal) return <Refused refusal={refusal} />;
    if (!answer?.bytes) {
      return (
        <>
          <BlurredPreview preview={media.preview} />
          {isWanted && <Spinner size={24} />}
        </>
      );
    }
    return (
      <BlobImage
        picture={answer.bytes}
        alt={alt}
        decoding="async"
        draggable={false}
        onLoad={({ currentTarget: image }) =>
          onDrawn?.({ width: image.naturalWidth, height: image.naturalHeight })
        }
        onError={() => setAnswer({ bytes: null, refusal: 'couldNotLoad' })}
      />
    );
  }
  // Once there is an answer, coming near has nothing more to start, so the element is no longer
  // watched.
  return (
    <span ref={answer ? undefined : watch} className={styles[fit]} data-variant={variant}>
      {draw()}
    </span>
  );
}

/** Every poll brings a new record of the same picture, which must not fetch it again. */
function useAnswer(media: ChatMedia, variant: MediaVariant, isWanted: boolean) {
  const visit = useValue(AccountVisit.current);
  const [store] = useState(() => visit && ChatMediaStore.of(visit));
  // Starts with what the store already holds, so that such a picture is drawn at once, without
  // preview or spinner.
  const [answer, setAnswer] = useState((): MediaAnswer | null => {
    const bytes = store?.held(media, variant);
    return bytes ? { bytes, refusal: null } : null;
  });
  const tries = useRef(0);
  const ask = useEffectEvent(async (isStillWanted: () => boolean = () => true) => {
    const read = await store?.read(media, variant, isStillWanted);
    // Asked again after the wait, since the effect may have been cleaned up meanwhile. A late
    // answer is then dropped and does not count as a try.
    if (!read || !isStillWanted()) return;
    tries.current++;
    setAnswer(read);
  });
  const isFirst = answer === null;
  // Starts the first read only. Any answer, even a refusal, ends its part, and `media` is no
  // dependency because `ask` reads the newest one by itself.
  useEffect(() => {
    if (!isWanted || !isFirst) return;
    let isStillWanted = true;
    void ask(() => isStillWanted);
    return () => {
      isStillWanted = false;
    };
  }, [isWanted, isFirst]);
  // Only 'couldNotLoad' is tried again; other refusals stand. After n tries, n - 1 signals of
  // `nextTry` are skipped: the first failure waits for the next signal, the third lets two pass
  // and takes the one after.
  useEffect(() => {
    if (!visit || answer?.refusal !== 'couldNotLoad') return;
    // Less and less often, since it may not have been the network.
    const again = WaitingToSend.of(visit).nextTry.pipe(skip(tries.current - 1), take(1));
    const waiting = again.subscribe(() => void ask());
    return () => waiting.unsubscribe();
  }, [visit, answer]);
  return [answer, setAnswer] as const;
}

function Refused({ refusal }: { refusal: MediaRefusal }) {
  const { Icon, words } = refusalWords[refusal];
  return (
    <span className={styles.refused}>
      <Icon aria-hidden="true" />
      {words}
    </span>
  );
}
