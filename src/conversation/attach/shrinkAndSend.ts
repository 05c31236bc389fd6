import { ImageSendOutcome } from '../../chat/uploads/ImageSendOutcome.ts';
import { pictureOverTheSendingLimit } from '../../chat/uploads/overTheSendingLimit.ts';
import { ImageCompressor } from '../../media/preparing/ImageCompressor.ts';

/** Hands `post` the smaller copy where there is one. What is over the limit even then makes no request. */
export async function shrinkAndSend(
  file: Blob,
  post: (picture: Blob) => Promise<ImageSendOutcome>,
): Promise<ImageSendOutcome> {
  if (file.size === 0) return ImageSendOutcome.fail('badImage');
  const picture = await ImageCompressor.compressFile(file);
  if (!picture) return ImageSendOutcome.fail('badImage');
  return pictureOverTheSendingLimit(picture.size) ?? post(picture);
}
