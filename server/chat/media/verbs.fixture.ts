import type { PracticeServer } from '../../PracticeServer.ts';
import type { Asked } from '../Chatter.ts';
import type { Message } from '../records.ts';
import { sendWithAFile } from '../sending.ts';
import { chatterCalled, scopeKeys, type Where } from '../verbs.fixture.ts';
import { type SampleName, sample, samples } from './samples.ts';
import { uploadOf } from './uploadsKept.ts';

/** A video of the given size: the clip, with padding behind it that players pass over. */
export function clipOf(bytes: number): File {
  const clip = sample('clip.mp4');
  const padding = Buffer.alloc(bytes - clip.length);
  padding.writeUInt32BE(padding.length);
  padding.write('free', 4);
  return new File([new Uint8Array(clip), padding], 'clip.mp4', { type: 'video/mp4' });
}

export function sampleFile(name: SampleName): File {
  return new File([new Uint8Array(sample(name))], name, { type: samples[name].mime });
}

/** A colleague sends it with their own rights. `more` are further fields of the form, and replace the usual ones. */
const sends =
  (usual: () => Asked) =>
  (server: PracticeServer, who: string, where: Where, more: Asked = {}): Promise<Message> =>
    sendWithAFile(chatterCalled(server, who), { body: '', ...usual(), ...more, ...scopeKeys(server, where) });

const note = () => {
  const { durationMs, levels } = samples['note.m4a'];
  return { voice: sampleFile('note.m4a'), duration_ms: durationMs, levels };
};

/** `{ protection: 'view_once' }`, `{ photo_ttl: 10 }`, `{ allow_screenshot: 'false' }`, `{ allow_download: 'false' }` */
export const sendsPicture = sends(() => ({ image: sampleFile('ridge.jpg') }));

/** `{ video: clipOf(5_000_000), small: sampleFile('clip.mp4') }`, `{ allow_download: 'false' }` */
export const sendsVideo = sends(() => ({
  video: sampleFile('clip.mp4'),
  poster: new File([new Uint8Array(sample('clip.jpg'))], 'poster.jpg'),
}));

export const sendsFile = sends(() => ({ file: sampleFile('kit-list.txt') }));

export const sendsVoiceNote = sends(note);

export async function sendsAlbum(
  server: PracticeServer,
  who: string,
  where: Where,
  caption = '',
  names: SampleName[] = ['ridge.jpg', 'ford.jpg', 'hut.jpg'],
): Promise<Message[]> {
  const group_key = crypto.randomUUID();
  const sent: Message[] = [];
  for (const name of names) {
    const more = { group_key, body: sent.length === 0 ? caption : '' };
    sent.push(
      name === 'clip.mp4'
        ? await sendsVideo(server, who, where, more)
        : await sendsPicture(server, who, where, { ...more, image: sampleFile(name) }),
    );
  }
  return sent;
}

/** Moves every opening of a timed picture back, so that no test waits for its time. */
export function agePicture(message: Message, seconds: number): void {
  for (const opening of Object.values(uploadOf(message)?.openedAt ?? {})) {
    opening.setTime(opening.getTime() - seconds * 1000);
  }
}
