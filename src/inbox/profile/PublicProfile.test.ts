/*
 * Tests PublicProfile with a test account whose server answers are set through chat.answer. Every
 * test begins with meiIsShown, which loads person 3 once and so fills the cache, then changes the
 * answer and looks at the state, the learnt names or the toasts. Toasts are caught by one spy
 * shared by the file, which is why it is cleared before each test.
 */
import { beforeEach, expect, it, vi } from 'vitest';
import '../../ui/texts/homeTexts.ts';
import { AccountInTest, answerWith, noNetwork } from '../../account/AccountInTest.fixture.ts';
import { BlockedUsers } from '../../chat/BlockedUsers.ts';
import { DirectoryNames } from '../../messages/DirectoryNames.ts';
import { AppNotifications } from '../../ui/toasts/AppNotifications.ts';
import { PublicProfile } from './PublicProfile.ts';

const mei = (more: object = {}) => answerWith({ profile: { user_id: 3, display_name: 'Mei', ...more } });
const show = vi.spyOn(AppNotifications.instance, 'show').mockImplementation(() => {});
const toasts = () => show.mock.calls.map(([words]) => words);

beforeEach(() => void show.mockClear());

async function meiIsShown() {
  const chat = await AccountInTest.start();
  chat.answer = () => mei();
  const profile = new PublicProfile(chat.visit, 3);
  await profile.load();
  return { chat, profile };
}

it('shows the last card at once and over a failure, and is unavailable only without one', async () => {
  const { chat } = await meiIsShown();
  chat.answer = () => noNetwork;
  // Person 3 starts from the cached card, so loading is false before any request; person 4 has no
  // card and starts with true.
  const [known, stranger] = [new PublicProfile(chat.visit, 3), new PublicProfile(chat.visit, 4)];
  expect([known.state.value.loading, stranger.state.value.loading]).toEqual([false, true]);
  await Promise.all([known.load(), stranger.load()]);
  expect(known.state.value.card?.displayName).toBe('Mei');
  expect(stranger.state.value).toMatchObject({ card: null, loading: false });
});

it('learns what a colleague calls themselves, also "Someone", but no name from a card without one', async () => {
  const { chat, profile } = await meiIsShown();
  const learnt = async (display_name?: string) => {
    chat.answer = () => mei({ display_name });
    await profile.load();
    return DirectoryNames.instance.nameOf(3);
  };
  // The awaits run from left to right. The first name is a filler character that looks blank, the
  // second is missing, and both leave the "Mei" learnt in meiIsShown.
  expect([await learnt('\u3164'), await learnt(), await learnt('Someone')]).toEqual([
    'Mei',
    'Mei',
    'Someone',
  ]);
});

it('blocks once, and neither an older card nor a failed reload undoes it', async () => {
  const { chat, profile } = await meiIsShown();
  // The first load was turn 1 and this held one is turn 2. The reload at the end of toggleBlock is
  // turn 3, so when the held answer comes, 2 is no longer the latest and the unblocked card is
  // dropped.
  const held = chat.holdNextAnswer();
  const older = profile.load();
  const answerOlder = await held;
  chat.answer = (path) => (path === 'block' ? answerWith({}) : noNetwork);
  // The first call sets busy before it awaits anything, so the second returns at once and there is
  // a single toast.
  await Promise.all([profile.toggleBlock(), profile.toggleBlock()]);
  answerOlder(mei());
  await older;
  expect(toasts()).toEqual(['Blocked']);
  expect(profile.state.value).toMatchObject({ card: { blocked: true }, busy: false });
  // A new profile reads the cache, which shows that the block was written there and not only to
  // the state on screen.
  expect(new PublicProfile(chat.visit, 3).state.value.card?.blocked).toBe(true);
  expect(BlockedUsers.of(chat.visit).isBlocked(3)).toBe(true);
});

it('says after a killed page that a block may not have arrived', async () => {
  const { chat, profile } = await meiIsShown();
  // This promise never settles, so the block is still on its way when the page is killed; awaiting
  // toggleBlock would hang the test.
  chat.answer = () => new Promise(() => {});
  void profile.toggleBlock();
  await chat.killThePage();
  expect(toasts()).toContain('This may not have arrived: the block on a colleague.');
});

it('says why a block did not happen, and learns that the colleague now ranks higher', async () => {
  const { chat, profile } = await meiIsShown();
  chat.answer = () => noNetwork;
  await profile.toggleBlock();
  const error = { code: 'customer_chat_block_outranked', because: 'team' };
  chat.answer = (path) =>
    path === 'block' ? { status: 403, data: { ok: false, error } } : mei({ can_block: false });
  // The server refuses the block with 403, and the reload that follows a failure too brings
  // can_block false. The toasts come in the order of the two attempts: no network first, then the
  // rank.
  await profile.toggleBlock();
  expect(toasts()).toEqual([
    expect.stringMatching(/^That did not reach/),
    expect.stringMatching(/team is ranked above/),
  ]);
  expect(profile.state.value.card).toMatchObject({ blocked: false, canBlock: false });
});
