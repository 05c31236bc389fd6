import { ago } from '../../host/ago.ts';
import { readList, readObject, readText } from '../../host/readers.ts';
import { type JsonObject, textForm } from '../../network/contractReaders.ts';
import { quietly } from '../../network/quietly.ts';
import {
  type Answered,
  type Busy,
  bodyOfSuccess,
  errorCodeOf,
  isDecided,
  mayHaveBeenDone,
  type Offline,
  type ServerAnswer,
} from '../../network/ServerAnswer.ts';
import { getIt } from '../../services.ts';
import type { SharedPrefsStorageService } from '../../storage/SharedPrefsStorageService.ts';
import { CustomerAccountScope } from '../CustomerAccountScope.ts';
import { PersonPictureStore } from '../pictures/PersonPictureStore.ts';
import { askTheServer } from '../requests/askTheServer.ts';
import { ActiveCustomerEndpoint } from '../servers/ActiveCustomerEndpoint.ts';
import { CustomerAuthRemoteDataSource } from '../session/CustomerAuthRemoteDataSource.ts';
import { AccountEvent } from './AccountEvent.ts';
import { AvatarChoices, MyPicture, pictureIds } from './AvatarChoices.ts';
import { MyAccount } from './MyAccount.ts';

/** What came of a change that a manager may have to look at first. All false: the server would not take it. */
export interface BioOutcome {
  readonly saved: boolean;
  readonly waiting: boolean;
  /** The person may not change it here. */
  readonly refused: boolean;
  /** It has not come through to the server. */
  readonly offline: boolean;
  /** Nobody knows whether it was saved. */
  readonly unsure: boolean;
}

export interface NameChangeOutcome extends BioOutcome {
  /** The name in force now. */
  readonly displayName: string;
}

export interface AvatarUploadOutcome {
  readonly sent: boolean;
  /** A manager looks at it first. */
  readonly pending: boolean;
  readonly message: string;
  readonly refused: boolean;
  readonly galleryFull: boolean;
  /** Nobody knows whether the server has it. */
  readonly unsure: boolean;
}

/** 20 s to connect, and 30 s each to send and to answer. */
const timeout = 80_000;
/** Nobody waits through a second long silence. */
const asksAgainWithin = 10_000;

/**
 * The signed-in person's own profile on the server. Nothing here throws: a failure has an outcome or an empty answer,
 * and while nobody is signed in, nothing is asked.
 */
export class CustomerProfileService {
  private readonly store: SharedPrefsStorageService;

  constructor(store: SharedPrefsStorageService) {
    this.store = store;
  }

  async wholeProfile(waitsAtMost = timeout): Promise<AvatarChoices | null> {
    const data = dataOf(await this.ask('/profile/pictures', {}, waitsAtMost));
    if (!data) return null;
    const choices = AvatarChoices.fromJson(data);
    if (choices.privacy.trim()) {
      await CustomerAccountScope.writeForActiveAccount(this.store, 'avatar_privacy', choices.privacy);
    }
    return choices;
  }

  async setDisplayName(name: string): Promise<NameChangeOutcome> {
    const wanted = name.trim();
    const answer = wanted ? await this.change('/profile/name', { display_name: wanted }) : null;
    const outcome = outcomeOf(answer);
    if (outcome.unsure && (await isCalled(wanted))) return { ...found, displayName: wanted };
    const data = dataOf(answer);
    return {
      ...outcome,
      // The name itself, or just yes.
      waiting: data?.waiting === true || Boolean(readText(data?.waiting)),
      displayName: outcome.saved ? readText(data?.display_name) || wanted : '',
    };
  }

  async setBio(text: string): Promise<BioOutcome> {
    const bio = text.trim();
    const answer = await this.change('/profile/bio', { bio });
    const outcome = outcomeOf(answer);
    const now = outcome.unsure ? await this.wholeProfile(asksAgainWithin) : null;
    if (now && AvatarChoices.bioOnFile(now) === bio) {
      return { ...found, waiting: AvatarChoices.bioIsWaiting(now) };
    }
    return { ...outcome, waiting: dataOf(answer)?.waiting === true };
  }

  // What these give is null when nobody knows whether the server did it.

  setAvatarPreset(preset: string): Promise<boolean | null> {
    const isSo = ({ chosenPreset }: AvatarChoices) => chosenPreset === preset;
    return this.succeeds('/profile/avatar/preset', { preset }, isSo);
  }

  async usePicture(picture_id: number): Promise<boolean | null> {
    const isSo = ({ pictures }: AvatarChoices) =>
      pictures.some((one) => one.id === picture_id && one.showing);
    return picture_id > 0 && this.succeeds('/profile/pictures/use', { picture_id }, isSo);
  }

  async deletePicture(picture_id: number): Promise<boolean | null> {
    const isSo = ({ pictures }: AvatarChoices) => pictures.every(({ id }) => id !== picture_id);
    return picture_id > 0 && this.succeeds('/profile/pictures/delete', { picture_id }, isSo);
  }

  setPrivacy(privacy: string): Promise<boolean | null> {
    return this.succeeds('/profile/avatar/privacy', { privacy }, (now) => now.privacy === privacy);
  }

  /** After a lost answer the server is asked whether it has one more than before: a second would take another place. */
  async uploadAvatarForOutcome(jpeg: Blob, before: AvatarChoices | null): Promise<AvatarUploadOutcome> {
    const avatar = new File([jpeg], 'avatar.jpg', { type: 'image/jpeg' });
    const form = new FormData();
    form.set('avatar', avatar);
    const answer = avatar.size > 0 ? await this.ask('/profile/avatar', form) : null;
    const lost = isUnsure(answer);
    const now = lost && before ? await this.wholeProfile(asksAgainWithin) : null;
    const added = now?.pictures.find(({ id }) => !before?.pictures.some((one) => one.id === id));
    const data = dataOf(answer);
    const refusal = answer?.kind === 'answered' ? answer : null;
    const galleryFull = refusal !== null && errorCodeOf(refusal) === 'customer_avatar_gallery_full';
    return {
      sent: isDone(answer) || added !== undefined,
      pending: data?.status === 'pending' || (added !== undefined && MyPicture.waiting(added)),
      unsure: lost && !now,
      galleryFull,
      message: textForm(galleryFull ? refusal?.body.message : data?.message),
      refused: !galleryFull && refusal?.status === 403,
    };
  }

  /** Null while the server has said neither yes nor no. */
  async setChoice(choice: 'whisper' | 'calls_on_channel', isOn: boolean): Promise<boolean | null> {
    const path = `/profile/accepts-${choice.replaceAll('_', '-')}`;
    const answer = await this.change(path, { [`accepts_${choice}`]: isOn });
    return isDecided(answer) ? isDone(answer) : null;
  }

  /** What happened to the account, as its record on the server has it. */
  async myRecord(): Promise<AccountEvent[]> {
    const events = readList(dataOf(await this.ask('/profile/history'))?.events);
    return events.filter((event) => readObject(event) !== null).map(AccountEvent.fromJson);
  }

  /** The ids of the pictures that a colleague shows; null when they can't be had now. */
  async theirPictures(userId: number): Promise<number[] | null> {
    if (userId <= 0) return [];
    const answer = await this.ask(`/profile/gallery/${userId}`);
    if (isDone(answer)) return pictureIds(dataOf(answer)?.pictures);
    return isDecided(answer) && !bodyOfSuccess(answer) ? [] : null;
  }

  /** The addresses are for `PersonPicture`: they need the session, which a plain image can't present. */
  avatarUrl(userId: number): Promise<string | null> {
    return this.address(`/profile/avatar/${userId}?v=${PersonPictureStore.instance.stampFor(userId)}`);
  }

  async myPictureUrl(pictureId: number): Promise<string | null> {
    return pictureId > 0 ? this.address(`/profile/pictures/${pictureId}`) : null;
  }

  async presetImageUrl(preset: string): Promise<string | null> {
    return preset ? this.address(`/profile/avatar-preset/${encodeURIComponent(preset)}`) : null;
  }

  theirPictureUrl(userId: number, pictureId: number): Promise<string | null> {
    return this.address(`/profile/gallery/${userId}/${pictureId}`);
  }

  /** After a lost answer the profile tells whether it is so. */
  private async succeeds(
    path: string,
    fields: JsonObject,
    isSo: (now: AvatarChoices) => boolean,
  ): Promise<boolean | null> {
    const answer = await this.change(path, fields);
    if (answer.kind === 'dropped') return null;
    if (isDone(answer)) return true;
    // Also after a no, which may be the answer to the second try of what the first has done.
    const now = await this.wholeProfile(asksAgainWithin);
    if (!now) return mayHaveBeenDone(answer) ? null : false;
    return isSo(now);
  }

  /** Sent again after a lost answer, since twice is the same as once. */
  private async change(path: string, fields: JsonObject): Promise<ServerAnswer> {
    const since = Date.now();
    const answer = await this.ask(path, fields);
    const isQuick = ago(since) < asksAgainWithin;
    if (answer.kind !== 'offline' || !mayHaveBeenDone(answer) || !isQuick) return answer;
    const again = await this.ask(path, fields);
    // A second try that did nothing, and got neither yes nor no, says nothing of the first.
    return again.kind === 'answered' || mayHaveBeenDone(again) ? again : answer;
  }

  private ask(path: string, body: JsonObject | FormData = {}, waitsAtMost = timeout): Promise<ServerAnswer> {
    return askTheServer(path, { body, timeout: waitsAtMost, store: this.store });
  }

  private async address(path: string): Promise<string | null> {
    const token = await this.token();
    const base = ActiveCustomerEndpoint.trustedCustomerApiBaseUrl(this.store);
    return token && base && `${base}${path}`;
  }

  private async token(): Promise<string | null> {
    const token = await this.store.getSecureStringValue('api_token');
    return token?.trim() ? token : null;
  }
}

/** No answer came, and the server has it all the same. */
const found: BioOutcome = { saved: true, waiting: false, refused: false, offline: false, unsure: false };

/** The server tells the person's name with their channels. */
async function isCalled(name: string): Promise<boolean> {
  await quietly(() => getIt.get(CustomerAuthRemoteDataSource).listChannels(), asksAgainWithin);
  return MyAccount.instance.standing.value.displayName.trim() === name;
}

const isDone = (answer: ServerAnswer | null): answer is Answered =>
  answer?.kind === 'answered' && answer.status === 200;

const isUndecided = (answer: ServerAnswer | null): answer is Busy | Offline =>
  answer?.kind === 'busy' || answer?.kind === 'offline';

/** Whether its person has yet to be told that nobody knows what came of it. */
const isUnsure = (answer: ServerAnswer | null): boolean => isUndecided(answer) && mayHaveBeenDone(answer);

const dataOf = (answer: ServerAnswer | null) => (isDone(answer) ? readObject(answer.body.data) : null);

function outcomeOf(answer: ServerAnswer | null): BioOutcome {
  return {
    saved: isDone(answer),
    waiting: false,
    refused: answer?.kind === 'answered' && answer.status === 403,
    offline: isUndecided(answer) && !mayHaveBeenDone(answer),
    unsure: isUnsure(answer),
  };
}
