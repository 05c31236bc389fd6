/*
 * Checks how the maker's answer becomes a gate, what is left of it after being stored, which
 * downloads remain for a given signer, and how versions compare. Most cases go through
 * `fromServer`, which wraps an update and optional maintenance as the host would, so the readers
 * are tested along with the rules. Digests come from the build settings, so the cases hold for
 * whichever certificates a build names.
 */
import { describe, expect, it } from 'vitest';
import { buildSettings } from '../../network/buildSettings.ts';
import { AppUpdateAnswer, versionParts } from './AppUpdateAnswer.ts';
import { InstalledSigner } from './InstalledSigner.ts';
import { WhichBuildIsThis } from './WhichBuildIsThis.ts';

const { directSigningDigest: direct, storeSigningDigest: store } = buildSettings;
const file = { label: 'Download', url: 'https://panel.example/app.apk' };

const fromServer = (update: object, maintenance?: object) =>
  AppUpdateAnswer.fromServer({ data: { update, maintenance } });

describe('an answer', () => {
  it('reads maintenance and stops the app only for an exact true', () => {
    const back_by = '2026-12-26T08:00:00Z';
    const closed = fromServer({}, { on: true, title: 'Back soon', back_by });
    expect(closed).toMatchObject({ gate: 'closed', stopsTheApp: true });
    expect(closed.fields).toMatchObject({ title: 'Back soon', backBy: new Date(back_by), heardNow: true });
    // The text "true" is not the boolean, so a sloppy answer can't lock people out.
    expect(fromServer({}, { on: 'true' }).gate).toBe('open');
  });

  // `must` counts only together with `needed`, so alone it leaves the gate open. The number 1 is
  // not an exact true either.
  it.each([
    [{ needed: true, must: true }, 'mustUpdate'],
    [{ needed: true }, 'offerUpdate'],
    [{ must: true }, 'open'],
    [{ needed: 1 }, 'open'],
  ])('%o opens the gate as %s', (update, gate) => {
    expect(fromServer(update).gate).toBe(gate);
  });

  it('skips downloads that lead nowhere, and reads certificates in any spelling', () => {
    // Puts a colon after each pair but the last, so "abcd" would become "AB:CD". Reading has to
    // undo both the case and the colons, and drop "abc".
    const accepts = [store.toUpperCase().replace(/(..)(?=.)/g, '$1:'), 'abc'];
    const { downloads, build } = fromServer({
      build: '70',
      downloads: [{ ...file, accepts }, { label: 'x' }, { ...file, url: 'javascript:alert(1)' }, 'x'],
    }).fields;
    expect(downloads).toEqual([{ ...file, kind: 'file', accepts: [store] }]);
    expect(build).toBe(70);
  });

  it('survives being remembered, without maintenance', () => {
    const update = { needed: true, must: true, version: '1.5.5', build: 70, notes: 'n', downloads: [file] };
    const heard = fromServer(update, { on: true });
    const remembered = AppUpdateAnswer.fromRemembered(heard.remembered);
    expect(remembered.gate).toBe('mustUpdate');
    // The maintenance above has neither title, message nor time, so only these two fields differ
    // after storage.
    expect(remembered.fields).toEqual({ ...heard.fields, closed: false, heardNow: false });
    // With equal version parts the build decides: 70 against 69 is still newer, 70 against 70 is
    // not. `toBe` also checks that an answer which stands is returned itself, not copied.
    expect(remembered.reconsideredFor('1.5.5', 69)).toBe(remembered);
    expect(remembered.reconsideredFor('1.5.5', 70)).toBe(AppUpdateAnswer.empty);
    expect(AppUpdateAnswer.fromRemembered('{')).toBe(AppUpdateAnswer.empty);
  });
});

describe('for this install', () => {
  // The first file lists no certificates, so its kind decides and it fits only a direct install.
  // The second names the store's certificate and fits only that one.
  const required = fromServer({
    needed: true,
    must: true,
    downloads: [file, { ...file, label: 'Only for the store', accepts: [store] }],
  });
  const signedBy = (...current: string[]) => InstalledSigner.fromNative({ current });

  // Where no download is left, `must` falls to false, or the app would demand an update that
  // nobody can install. Two certificates at once count as unknown, though each is known alone. The
  // note shows the first 16 digits and an ellipsis.
  it.each([
    ['direct', signedBy(direct), ['Download'], true, ''],
    ['the store', signedBy(store), ['Only for the store'], true, ''],
    ['nobody we know', signedBy('ab'.repeat(32)), [], false, 'abababababababab…'],
    ['two certificates', signedBy(direct, store), [], false, `${direct.slice(0, 16)}…`],
    ['unreadable', InstalledSigner.fromNative({ current: direct }), [], false, 'unreadable'],
  ])('signed by %s', (_who, signer, labels, must, signerNote) => {
    const { fields } = required.forThisInstall(signer);
    expect(fields.downloads.map(({ label }) => label)).toEqual(labels);
    expect(fields).toMatchObject({ must, signerNote });
  });

  it('offers the store page when nothing else fits, and leaves a browser alone', () => {
    // A plain file doesn't fit an install from the store, so the list runs empty and the store
    // page takes its place. That keeps `must` true.
    const onlyFile = fromServer({ needed: true, must: true, downloads: [file] });
    expect(onlyFile.forThisInstall(signedBy(store)).fields).toMatchObject({
      must: true,
      downloads: [{ kind: 'store', url: buildSettings.storePageUrl }],
    });
    expect(onlyFile.forThisInstall(new InstalledSigner('notAndroid'))).toBe(onlyFile);
  });
});

describe('versions', () => {
  // Missing pieces count as 0, a fourth is ignored, and letters before the digits are skipped.
  it.each([
    ['2.10', [2, 10, 0]],
    ['1.5.4+66', [1, 5, 4]],
    ['beta2', [2, 0, 0]],
    ['1.2.3.4', [1, 2, 3]],
  ])('%s has the parts %o', (version, parts) => {
    expect(versionParts(version)).toEqual(parts);
  });

  // Parts compare as numbers, so 1.10 is ahead of 1.9. The build after the plus sign decides
  // between equal versions.
  it.each([
    ['1.5', '1.5.0', false],
    ['1.5.4+66', '1.5.4+67', true],
    ['1.10', '1.9', false],
  ])('%s is behind %s: %s', (one, other, behind) => {
    expect(WhichBuildIsThis.isBehind(one, other)).toBe(behind);
  });
});
