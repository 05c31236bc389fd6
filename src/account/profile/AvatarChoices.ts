import { readList, readObject } from '../../host/readers.ts';
import { type JsonObject, parseInteger, textForm } from '../../network/contractReaders.ts';

export interface AvatarPreset {
  readonly key: string;
  readonly name: string;
}

/** A photograph that the person has put up. */
export interface MyPicture {
  readonly id: number;
  /** "approved", "pending", "rejected", or a later word of the server's. */
  readonly state: string;
  /** It is the one that colleagues see. */
  readonly showing: boolean;
}

export const MyPicture = {
  waiting: ({ state }: MyPicture): boolean => state === 'pending',
  turnedDown: ({ state }: MyPicture): boolean => state === 'rejected',
};

/** How the person shows themselves, and what of it they may change. */
export interface AvatarChoices {
  readonly presets: readonly AvatarPreset[];
  readonly chosenPreset: string;
  /** Of the current picture. */
  readonly state: string;
  readonly message: string;
  /** A manager looks at each new picture first. */
  readonly reviewRequired: boolean;
  readonly bioReviewRequired: boolean;
  readonly pictures: readonly MyPicture[];
  readonly bio: string;
  readonly bioWaitingText: string;
  readonly bioMessage: string;
  /** In characters. */
  readonly bioLimit: number;
  readonly mayUploadPicture: boolean;
  readonly mayWriteBio: boolean;
  readonly mayChangeName: boolean;
  /** Who sees the picture: "branch", "team", "channel" or "none". */
  readonly privacy: string;
  /** The same in the server's own words. */
  readonly privacySays: string;
  readonly isHidden: boolean;
}

export const AvatarChoices = {
  fromJson(json: JsonObject): AvatarChoices {
    const status = readObject(json.status);
    const bio = readObject(json.bio);
    const privacy = textForm(json.privacy ?? 'branch');
    return {
      presets: objectsIn(json.presets).map(({ key, name }) => ({ key: textForm(key), name: textForm(name) })),
      chosenPreset: textForm(json.chosen_preset),
      state: textForm(status?.state ?? 'none'),
      message: textForm(status?.message),
      reviewRequired: json.review_required === true,
      bioReviewRequired: json.bio_review_required === true,
      pictures: objectsIn(json.pictures)
        .map((one) => ({
          id: pictureId(one),
          state: textForm(one.state ?? 'approved'),
          showing: one.showing === true,
        }))
        .filter(({ id }) => id > 0),
      bio: textForm(bio?.text),
      bioWaitingText: textForm(bio?.waiting_text),
      bioMessage: textForm(bio?.message),
      bioLimit: parseInteger(textForm(bio?.most)) ?? 180,
      mayUploadPicture: json.may_upload_picture !== false,
      mayWriteBio: json.may_write_bio !== false,
      mayChangeName: json.may_change_name !== false,
      privacy,
      privacySays: textForm(json.privacy_says),
      isHidden: json.privacy_hidden === true || privacy === 'none',
    };
  },

  waiting: ({ state }: AvatarChoices): boolean => state === 'pending',
  bioIsWaiting: ({ bioWaitingText }: AvatarChoices): boolean => bioWaitingText.trim() !== '',
  /** What the person last wrote about themselves, also while a manager has yet to read it. */
  bioOnFile: ({ bio, bioWaitingText }: AvatarChoices): string =>
    bioWaitingText.trim() ? bioWaitingText : bio,
};

/** The pictures of a list by their ids; what has none is left out. */
export function pictureIds(list: unknown): number[] {
  return objectsIn(list)
    .map(pictureId)
    .filter((id) => id > 0);
}

function pictureId({ id }: JsonObject): number {
  return parseInteger(textForm(id)) ?? 0;
}

function objectsIn(list: unknown): JsonObject[] {
  return readList(list)
    .map(readObject)
    .filter((one) => one !== null);
}
