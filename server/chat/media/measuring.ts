/** The libraries are loaded by the first upload, so that a server without any starts no slower. */
const pictureFrom = async (bytes: Buffer) => (await import('sharp')).default(bytes, { autoOrient: true });

const pictureFormats = ['jpeg', 'png', 'gif', 'webp'];

/** Upright. Null for what is no picture; a drawing that could hold a script is none. */
export async function measurePicture(bytes: Buffer) {
  try {
    const { format, autoOrient } = await (await pictureFrom(bytes)).metadata();
    if (!pictureFormats.includes(format)) return null;
    const preview = `data:image/webp;base64,${(await smaller(bytes, 'preview')).toString('base64')}`;
    return { ...autoOrient, mime: `image/${format}`, preview };
  } catch {
    return null;
  }
}

const longestSides = { thumb: 640, preview: 16 };

/** As WebP, which keeps what is transparent. */
export async function smaller(bytes: Buffer, size: keyof typeof longestSides): Promise<Buffer> {
  const side = longestSides[size];
  const picture = await pictureFrom(bytes);
  return picture.resize(side, side, { fit: 'inside', withoutEnlargement: true }).webp().toBuffer();
}

/** Upright. Null for what is no video. */
export async function measureVideo(bytes: Buffer) {
  const { ALL_FORMATS, BufferSource, Input } = await import('mediabunny');
  const input = new Input({ source: new BufferSource(bytes), formats: ALL_FORMATS });
  try {
    const track = await input.getPrimaryVideoTrack();
    return (
      track && {
        width: await track.getDisplayWidth(),
        height: await track.getDisplayHeight(),
        durationMs: Math.round((await input.computeDuration()) * 1000),
        mime: (await input.getFormat()).mimeType,
      }
    );
  } catch {
    return null;
  } finally {
    input.dispose();
  }
}
