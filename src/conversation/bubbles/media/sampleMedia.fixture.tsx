/*
 * Builds sample messages in the server's form, and an account under which their pictures can be
 * read. The drawings are data addresses, so the store's read is replaced when the module loads,
 * and WithAnAccount makes the matching account current while it is mounted. A shared counter
 * numbers the drawings and the groups of pictures that stand alone. The timed pictures come from a
 * function, so that their ends are reckoned from the moment of the call.
 */
import { type ReactNode, useEffect } from 'react';
import { AccountVisit } from '../../../account/visit/AccountVisit.ts';
import { ChatMediaStore } from '../../../media/fetching/ChatMediaStore.ts';
import { useValue } from '../../../ui/useValue.ts';

/**
 * The replaced read below belongs to the store of this very visit, so WithAnAccount has to make
 * the same object current.
 */
const visit = new AccountVisit({ scopeId: 'gallery', accountId: 'gallery', serverId: 'gallery' });

// The samples hold their pictures themselves, at addresses that the app would refuse to fetch.
ChatMediaStore.of(visit).read = async ({ url }) => ({
  bytes: await (await fetch(url)).blob(),
  refusal: null,
});

/** For the developers' page: pictures are fetched for an account. */
export function WithAnAccount({ children }: { children: ReactNode }) {
  // Leaving the page takes the account away again, so that it does not linger in the shared
  // subject.
  useEffect(() => {
    AccountVisit.current.next(visit);
    return () => AccountVisit.current.next(null);
  }, []);
  // The effect runs after the first render, so the children wait until the account is there and do
  // not look for pictures without one.
  return <div>{useValue(AccountVisit.current) && children}</div>;
}

let nextId = 1;

/**
 * The number also turns the hue by 47 degrees a step, which tells neighbouring drawings apart.
 * Encoding the drawing matters because a bare # in its colours would end the data address.
 * Whatever is in more can replace the id and the address.
 */
function landscape(width: number, height: number, more: object = {}) {
  const id = nextId++;
  const drawing = `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}" viewBox="0 0 90 90" preserveAspectRatio="xMidYMid slice"><path fill="hsl(${id * 47} 55% 72%)" d="M0 0h90v90H0z"/><circle cx="62" cy="36" r="6" fill="#fff3c4"/><path fill="#2d4a3e" d="M0 62l28-24 20 20 14-9 28 17v24H0z"/></svg>`;
  return { id, url: `data:image/svg+xml,${encodeURIComponent(drawing)}`, ...more };
}

/**
 * The group key is read before landscape raises the counter, so the key and the drawing carry the
 * same number: the first is alone-1 with id 1. A group key in more wins over it.
 */
const picture = (width: number, height: number, more: object = {}, media: object = {}) => ({
  has_image: true,
  image_w: width,
  image_h: height,
  group_key: `alone-${nextId}`,
  media: landscape(width, height, media),
  ...more,
});

const timed = (more: object, media: object = {}) =>
  picture(800, 450, { is_timed: true, allow_download: false, ...more }, media);

/**
 * What is in more replaces whole fields: an attachment given there is not merged with this one.
 */
const video = (more: object = {}) => ({
  attachment: {
    kind: 'video',
    width: 1280,
    height: 720,
    bytes: 12_582_912,
    duration_ms: 150_000,
    has_poster: true,
  },
  group_key: `alone-${nextId}`,
  media: landscape(1280, 720, { kind: 'video' }),
  ...more,
});

/**
 * The shared key makes one album of the pictures. It holds the count, which is how the video with
 * the key album-2 joins the album of two.
 */
const album = (count: number, more: object = {}) =>
  Array.from({ length: count }, () => picture(800, 600, { group_key: `album-${count}`, ...more }));

const reply_to = { id: 1, sender: 'Mina', body: 'Can anybody see the ridge from where they stand?' };

/** Messages as the server sends them. */
export const sampleMedia = {
  pictures: [
    picture(800, 600),
    picture(400, 1600, { mine: true, body: 'The mast, from the foot of the north face' }),
    picture(3000, 1000, { reply_to, forwarded_from: 'Mina', reactions: [{ emoji: '👍', count: 2 }] }),
  ],
  /** Not opened yet, then at three moments of its time, without a time, and gone. */
  timedPictures: () => [
    timed({ photo_ttl_seconds: 90 }),
    ...[80, 40, 15].map((left) =>
      timed({ photo_ttl_seconds: 90, photo_expires_at: new Date(Date.now() + left * 1000).toISOString() }),
    ),
    timed({}, { protection: 'view_once' }),
    timed({}, { protection: 'view_once', refused: 'customer_chat_media_already_opened' }),
    timed({}, { refused: 'customer_chat_media_expired' }),
  ],
  albums: [
    ...album(2),
    video({ group_key: 'album-2', body: 'From this morning' }),
    ...album(7, { mine: true }),
  ],
  videosAndFiles: [
    video(),
    { attachment: { kind: 'file', name: 'Berth plan.pdf', mime: 'application/pdf', bytes: 482_000 } },
    {
      body: 'For the night shift',
      attachment: {
        kind: 'file',
        name: 'Rota.xls',
        mime: 'application/vnd.ms-excel',
        bytes: 9100,
        can_download: false,
      },
    },
  ],
};
