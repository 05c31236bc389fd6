/*
 * Lets people read and change how they appear to colleagues, and sends out the pictures
 * themselves. A request is first tied to its person, whose record is then changed in place. The
 * branch's `checksProfiles` decides whether a new bio or photograph takes effect at once or waits.
 * Everything that colleagues fetch passes through `maySee` for the asker and `approved` for the
 * photographs, while `show` keeps at most one photograph showing.
 */
import type { FastifyInstance, FastifyReply, FastifyRequest } from 'fastify';
import type { Capability } from '../../src/account/rights/AppPermissions.ts';
import { readBool, readObject, readText } from '../../src/host/readers.ts';
import { whoAsks } from '../account/sessions.ts';
import { rightsOf } from '../account/signInAnswer.ts';
import { channelsOf } from '../channels/channels.ts';
import { branchOf } from '../organisation/branches.ts';
import type { Organisation, Person } from '../organisation/records.ts';
import type { PracticeServer } from '../PracticeServer.ts';
import { Refusal } from '../Refusal.ts';
import { drawPreset, presets } from './presets.ts';
import type { Photograph, Profile } from './records.ts';

/**
 * Both text limits count what is left after trimming. A text of exactly this length still passes.
 */
const longestName = 60;
const longestBio = 180;
const mostPhotographs = 5;

/**
 * The keys are the values of `avatarPrivacy`, so `choicesOf` can look the sentence up directly. A
 * new privacy needs an entry here, in the list of the privacy route and in `maySee`.
 */
const privacies = {
  branch: 'Everybody on your branch sees your picture.',
  team: 'Your team sees your picture.',
  channel: 'People who share a channel with you see your picture.',
  none: 'Nobody sees your picture.',
};

/** How people show themselves to their colleagues. */
export function profileRoutes(api: FastifyInstance, { organisation }: PracticeServer): void {
  // A body that is no object becomes an empty one, so the routes find missing fields to refuse
  // instead of failing on null.
  const asking = (request: FastifyRequest) => {
    const { person } = whoAsks(organisation, request);
    const { checksProfiles } = branchOf(organisation, person.panelCode);
    return { person, profile: person.profile, checksProfiles, body: readObject(request.body) ?? {} };
  };
  /** For a change of a single value. It says whether the value made sense. */
  const change = (path: string, make: (asked: ReturnType<typeof asking>) => boolean) => {
    api.post(path, (request) => {
      // `make` has already run here and nothing is rolled back, so it must leave the records as
      // they were whenever it returns false.
      if (!make(asking(request))) throw new Refusal('request_malformed');
      return { ok: true, data: {} };
    });
  };
  // Called before the value is read, so somebody without the right gets this refusal even when the
  // value is malformed too.
  const refuseWithout = (right: Capability, person: Person) => {
    if (!rightsOf(organisation, person).app_permissions[right]) throw new Refusal('profile_change_denied');
  };

  api.post('/profile/pictures', (request) => {
    const { person, checksProfiles } = asking(request);
    return { ok: true, data: choicesOf(organisation, person, checksProfiles) };
  });

  api.post('/profile/name', (request) => {
    const { person, checksProfiles, body } = asking(request);
    refuseWithout('own_name', person);
    const name = textWithin(longestName, body.display_name);
    // `textWithin` gives an empty text for a missing or blank value, and nobody may be left
    // without a name.
    if (!name) throw new Refusal('request_malformed');
    if (!checksProfiles) person.name = name;
    return { ok: true, data: { display_name: person.name, waiting: checksProfiles ? name : '' } };
  });

  api.post('/profile/bio', (request) => {
    const { person, profile, checksProfiles, body } = asking(request);
    refuseWithout('own_bio', person);
    // Unlike a name, an empty bio is accepted, which is how people clear it.
    const bio = textWithin(longestBio, body.bio);
    if (checksProfiles) profile.bioWaiting = bio;
    else person.bio = bio;
    return { ok: true, data: { waiting: checksProfiles } };
  });

  api.post('/profile/avatar', async (request, reply) => {
    const { person, profile, checksProfiles, body } = asking(request);
    refuseWithout('own_photo', person);
    // A `File` comes only from a form; a picture sent as text in JSON is refused.
    if (!(body.avatar instanceof File)) throw new Refusal('request_malformed');
    // Photographs in every state count, so pending and rejected ones take up places too.
    if (profile.photographs.length >= mostPhotographs) {
      // The refusal is built for its status and code but not thrown, because the answer carries a
      // message with the limit in it.
      const { status, code } = new Refusal('customer_avatar_gallery_full');
      const message = `You can keep ${mostPhotographs} pictures. Remove one first.`;
      return reply.code(status).send({ ok: false, message, error: { code } });
    }
    // Apps keep a picture by its id, so that of a deleted one is never given again.
    profile.lastPhotographId =
      Math.max(profile.lastPhotographId ?? 0, ...profile.photographs.map(({ id }) => id)) + 1;
    // With ids 1 to 3 and no `lastPhotographId`, this one gets 4, and after its deletion the next
    // gets 5. The id is stored before the wait for the bytes, so two uploads at the same time get
    // different ids.
    const photograph: Photograph = {
      id: profile.lastPhotographId,
      state: checksProfiles ? 'pending' : 'approved',
      showing: false,
      jpeg: Buffer.from(await body.avatar.arrayBuffer()),
    };
    profile.photographs.push(photograph);
    // This has to follow the push, since `show` only marks what is in the list. A pending
    // photograph leaves the one now showing in place.
    if (!checksProfiles) show(profile, photograph);
    const message = checksProfiles ? 'A manager looks at your picture first.' : '';
    return { ok: true, data: { status: photograph.state, message } };
  });

  change('/profile/avatar/preset', ({ profile, body }) => {
    const preset = presets.find(({ key }) => key === body.preset);
    if (preset) profile.preset = preset.key;
    // Takes every photograph down, because the avatar route prefers a showing photograph to the
    // preset.
    if (preset) show(profile, undefined);
    return preset !== undefined;
  });
  change('/profile/pictures/use', ({ profile, body }) => {
    // Searching the approved ones alone means that a pending or rejected photograph is refused
    // just like an unknown id.
    const photograph = approved(profile).find(({ id }) => id === body.picture_id);
    if (photograph) show(profile, photograph);
    return photograph !== undefined;
  });
  change('/profile/pictures/delete', ({ profile, body }) => {
    // Deleting the showing photograph puts no other in its place, so the preset stands there
    // again.
    const left = profile.photographs.filter(({ id }) => id !== body.picture_id);
    const isThere = left.length < profile.photographs.length;
    profile.photographs = left;
    return isThere;
  });
  change('/profile/avatar/privacy', ({ person, body }) => {
    const privacy = (['branch', 'team', 'channel', 'none'] as const).find((one) => one === body.privacy);
    // An unknown value keeps the old privacy, and the false returned below then refuses the
    // request.
    person.avatarPrivacy = privacy ?? person.avatarPrivacy;
    return privacy !== undefined;
  });
  change('/profile/accepts-whisper', ({ profile, body }) => {
    const accepts = readBool(body.accepts_whisper);
    profile.acceptsWhisper = accepts ?? profile.acceptsWhisper;
    // The comparison is with null because false is a proper answer, which `??` above keeps as
    // well.
    return accepts !== null;
  });
  change('/profile/accepts-calls-on-channel', ({ profile, body }) => {
    const accepts = readBool(body.accepts_calls_on_channel);
    profile.acceptsCallsOnChannel = accepts ?? profile.acceptsCallsOnChannel;
    return accepts !== null;
  });

  api.post('/profile/history', (request) => ({
    ok: true,
    data: { events: asking(request).profile.history },
  }));

  pictureRoutes(api, organisation);
}

/** What stands behind the pictures' addresses. Whoever may not see a picture finds none. */
function pictureRoutes(api: FastifyInstance, organisation: Organisation): void {
  const seenBy = (request: FastifyRequest, id: string) => {
    const { person } = whoAsks(organisation, request);
    const other = organisation.people.find((one) => one.id === Number(id));
    // An unknown person and a hidden one both give undefined, so the answer does not tell which it
    // was. An id that is no number becomes NaN, which equals no id.
    return other && maySee(organisation, person, other) ? other.profile : undefined;
  };

  api.get<{ Params: { user: string } }>('/profile/avatar/:user', (request, reply) => {
    const profile = seenBy(request, request.params.user);
    // Without a showing photograph that is approved, the preset is sent; without a profile or a
    // known preset, the answer is `not_found`.
    const photograph = approved(profile).find(({ showing }) => showing);
    return photograph ? sendJpeg(reply, photograph) : sendPreset(reply, profile?.preset);
  });
  api.get<{ Params: { key: string } }>('/profile/avatar-preset/:key', (request, reply) => {
    // The result is not needed; the call is there for its check of who asks.
    whoAsks(organisation, request);
    return sendPreset(reply, request.params.key);
  });
  api.get<{ Params: { id: string } }>('/profile/pictures/:id', (request, reply) => {
    // People get their own photographs in any state, so they can also look at one that is still
    // pending.
    const { profile } = whoAsks(organisation, request).person;
    return sendJpeg(
      reply,
      profile.photographs.find(({ id }) => id === Number(request.params.id)),
    );
  });
  api.post<{ Params: { user: string } }>('/profile/gallery/:user', (request) => {
    const pictures = approved(seenBy(request, request.params.user));
    return { ok: true, data: { pictures: pictures.map(({ id }) => ({ id })) } };
  });
  api.get<{ Params: { user: string; id: string } }>('/profile/gallery/:user/:id', (request, reply) => {
    // Permission and approval are asked again for each picture, so knowing an id from an earlier
    // list is not enough.
    const pictures = approved(seenBy(request, request.params.user));
    return sendJpeg(
      reply,
      pictures.find(({ id }) => id === Number(request.params.id)),
    );
  });
}

function choicesOf(organisation: Organisation, person: Person, checksProfiles: boolean) {
  const { photographs, preset, bioWaiting } = person.profile;
  const { app_permissions: rights } = rightsOf(organisation, person);
  // Uploads go to the end of the list, so without a showing photograph the newest one gives the
  // state. If an approved one shows and a newer one is pending, the state is `approved`.
  const current = photographs.find(({ showing }) => showing) ?? photographs.at(-1);
  // `chosen_preset` is empty while a photograph shows, although the profile still holds the preset
  // for later.
  return {
    presets: presets.map(({ key, name }) => ({ key, name })),
    chosen_preset: photographs.some(({ showing }) => showing) ? '' : preset,
    status: { state: current?.state ?? 'none', message: '' },
    review_required: checksProfiles,
    bio_review_required: checksProfiles,
    pictures: photographs.map(({ id, state, showing }) => ({ id, state, showing })),
    bio: { text: person.bio, waiting_text: bioWaiting, message: '', most: longestBio },
    may_upload_picture: rights.own_photo,
    may_write_bio: rights.own_bio,
    may_change_name: rights.own_name,
    privacy: person.avatarPrivacy,
    privacy_says: privacies[person.avatarPrivacy],
    privacy_hidden: person.avatarPrivacy === 'none',
  };
}

/** Whether `other` has a picture, and the asker may see it. */
export function showsPictureTo(organisation: Organisation, asker: Person, other: Person): boolean {
  const { preset, photographs } = other.profile;
  return (preset !== '' || photographs.some(({ showing }) => showing)) && maySee(organisation, asker, other);
}

/**
 * Oneself always passes. Anybody else must share the branch and hold the right before the other's
 * privacy is asked at all. The first test compares objects, so both people must be the
 * organisation's own records and not copies.
 */
function maySee(organisation: Organisation, asker: Person, other: Person): boolean {
  if (asker === other) return true;
  if (
    asker.panelCode !== other.panelCode ||
    !rightsOf(organisation, asker).app_permissions.see_profile_photos
  ) {
    return false;
  }
  const theirChannels = channelsOf(organisation, other).map(({ id }) => id);
  // All four answers are worked out and one is picked. Under `team`, a colleague from another team
  // gets false even if they share a channel. An asker without a team has an undefined name, which
  // matches no team.
  return {
    branch: true,
    team: other.team !== null && asker.team?.name === other.team.name,
    channel: channelsOf(organisation, asker).some(({ id }) => theirChannels.includes(id)),
    none: false,
  }[other.avatarPrivacy];
}

/**
 * Takes undefined for a profile that may not be seen and gives an empty list, so callers need no
 * case of their own.
 */
function approved(profile: Profile | undefined): Photograph[] {
  return profile?.photographs.filter(({ state }) => state === 'approved') ?? [];
}

/**
 * One pass sets and clears the flags together; undefined clears them all.
 */
function show({ photographs }: Profile, shown: Photograph | undefined): void {
  for (const photograph of photographs) photograph.showing = photograph === shown;
}

function sendJpeg(reply: FastifyReply, photograph: Photograph | undefined): FastifyReply {
  if (!photograph) throw new Refusal('not_found');
  return reply.type('image/jpeg').send(photograph.jpeg);
}

function sendPreset(reply: FastifyReply, key: string | undefined): FastifyReply {
  const preset = presets.find((one) => one.key === key);
  if (!preset) throw new Refusal('not_found');
  return reply.type('image/svg+xml').send(drawPreset(preset));
}

/**
 * Anything that is not text counts as empty, while a text that is too long is refused rather than
 * cut. For a limit of 60, 60 letters with spaces around them pass and 61 letters do not.
 */
function textWithin(longest: number, value: unknown): string {
  const text = readText(value)?.trim() ?? '';
  if (text.length > longest) throw new Refusal('request_malformed');
  return text;
}
