/*
 * Runs `saveAboutYou` against a fake server and checks what is sent, where it stops and what it
 * reports. The first table varies the typed words, the second the server's answers, and the last
 * test covers a name and a bio that both wait.
 */
import { expect, it, vi } from 'vitest';
import type { BioOutcome } from '../../account/profile/CustomerProfileService.ts';
import { saveAboutYou } from './saveAboutYou.ts';

const onFile = { name: 'Amara', bio: 'Gate two' };
const failed: BioOutcome = { saved: false, waiting: false, refused: false, offline: false, unsure: false };
const saved = { ...failed, saved: true };

/**
 * Like a real save, the fake returns the name in force: the sent one, or still 'Amara' while the
 * new name waits.
 */
const serverThat = (name = saved, bio = saved) => ({
  setDisplayName: vi.fn(async (sent: string) => ({ ...name, displayName: name.waiting ? 'Amara' : sent })),
  setBio: vi.fn(async (_sent: string) => bio),
});

// The first row differs only by outer spaces, so nothing is sent. 'Al' has the minimum of 2
// characters and 61 is one over the limit of 60. In the last row the name may not be changed, so a
// bad one is ignored and the bio still goes out.
it.each([
  [{ name: ' Amara ', bio: 'Gate two\n' }, true, [], [], undefined],
  [{ name: 'Al', bio: '' }, true, ['Al'], [''], undefined],
  [{ name: 'A', bio: 'New' }, true, [], [], 'aboutYou.nameTooShort'],
  [{ name: 'A'.repeat(61), bio: 'New' }, true, [], [], 'aboutYou.nameTooLong'],
  [{ name: 'A<b', bio: 'New' }, true, [], [], 'aboutYou.nameBadSigns'],
  [{ name: '<', bio: 'New' }, false, [], ['New'], undefined],
])(
  'sends only what is changed, sound and allowed: %j',
  async (typed, mayChangeName, names, bios, problem) => {
    const server = serverThat();
    expect((await saveAboutYou(server, typed, onFile, mayChangeName)).problem).toBe(problem);
    // Flattened calls are the sent texts: [] means never called, while [''] means that an empty
    // bio was sent.
    expect([server.setDisplayName.mock.calls.flat(), server.setBio.mock.calls.flat()]).toEqual([names, bios]);
  },
);

// In the first three rows the bio would succeed, so `bioSaved: false` shows that it wasn't sent
// after the name had failed.
it.each([
  [{ ...failed, offline: true }, saved, 'aboutYou.nameUnreachable', false],
  [{ ...failed, unsure: true }, saved, 'action.unsure', false],
  [{ ...failed, refused: true }, saved, 'aboutYou.nameNotAllowed', false],
  [saved, failed, 'aboutYou.bioRefused', true],
])('stops at a failure, and tells what was saved before it', async (name, bio, problem, nameSaved) => {
  const outcome = await saveAboutYou(serverThat(name, bio), { name: 'Al', bio: 'New' }, onFile, true);
  expect(outcome).toMatchObject({ problem, result: { nameSaved, bioSaved: false } });
});

it('does not take a name that waits for a manager as in force', async () => {
  const waiting = { ...saved, waiting: true };
  expect(await saveAboutYou(serverThat(waiting, waiting), { name: 'Al', bio: 'New' }, onFile, true)).toEqual({
    result: { displayName: 'Amara', nameSaved: false, nameWaiting: true, bioSaved: true, bioWaiting: true },
  });
});
