/*
 * Checks the rule that a key has one job, and which hotkeys the settings show. Talk and SOS are
 * built on the same settings, so a pick on one can take the key from the other. Every test starts
 * from fresh preferences.
 */
import { beforeEach, expect, it, vi } from 'vitest';
import { serverConfig } from '../../account/contract/serverConfig.fixture.ts';
import { signedInPrefs } from '../../account/signedInPrefs.fixture.ts';
import { HotkeysOnThePhone } from '../../keys/HotkeysOnThePhone.ts';
import { SettingsController } from '../SettingsController.ts';
import { HotkeySetting } from './HotkeySetting.ts';
import { shownHotkeys } from './shownHotkeys.ts';

let settings: SettingsController;
let talk: HotkeySetting;
let sos: HotkeySetting;

beforeEach(async () => {
  // Each change to a hotkey ends by telling the phone, so this call is replaced to let the changes
  // settle without one.
  vi.spyOn(HotkeysOnThePhone, 'haveChanged').mockResolvedValue();
  settings = new SettingsController(await signedInPrefs());
  [talk, sos] = [HotkeySetting.talk(settings), HotkeySetting.sos(settings)];
});

it('keeps a key for the hotkey that uses it, and only while that is switched on', async () => {
  await Promise.all([talk.setEnabled(true), talk.pick(25), sos.setEnabled(true)]);
  expect(talk.codeInForce).toBe(25);
  await talk.setEnabled(false);
  expect(talk.codeInForce).toBeNull();
  // Talk is off but still has 25 stored. The pick removes it there, which is why switching talk on
  // again brings back null and not 25.
  await sos.pick(25);
  await talk.setEnabled(true);
  expect([talk.codeInForce, sos.codeInForce]).toEqual([null, 25]);
});

// Each row gives talk's code and scan code, then those picked for SOS, then the codes both end up
// with. Scan codes count only for code 0: 118 and 119 stay apart there, while 114 and 115 under
// code 25 are one key.
it.each([
  ['two side keys without a name', [0, 118], [0, 119], [0, 0]],
  ['the same one', [0, 118], [0, 118], [null, 0]],
  // It is that key of any device, so a press to talk would call for help.
  ['one of them, and any', [0, 118], [0, 0], [null, 0]],
  ['any, and one of them', [0, 0], [0, 118], [null, 0]],
  ['one volume key of two devices', [25, 114], [25, 115], [null, 25]],
])('gives %s their jobs', async (_which, [talkCode = 0, talkScan = 0], [code = 0, scan = 0], codes) => {
  await Promise.all([talk.setEnabled(true), talk.pick(talkCode, { scan: talkScan })]);
  // Asked before the SOS pick, since that pick may clear talk's code and the answer would then be
  // about no key.
  const isFree = !talk.isOn({ keyCode: code, scanCode: scan });
  await sos.pick(code, { scan });
  expect([talk.code, sos.code, isFree]).toEqual([...codes, codes[0] !== null]);
});

it.each([
  [{}, { talk: true, sos: true }, { talk: true, sos: true }],
  [
    { ptt_hotkeys: false, sos_hotkeys: false },
    { talk: false, sos: false },
    { talk: false, sos: true },
  ],
])('shows every hotkey that can work: with %j', async (flags, before, withAnSosKey) => {
  const config = JSON.stringify(serverConfig({ feature_flags: { sos: true, ...flags } }));
  await settings.store.setStringValue('customer_bootstrap_config', config);
  expect(shownHotkeys(settings)).toEqual(before);
  // With both flags off, a stored SOS key alone is enough to bring its row back; talk stays
  // hidden.
  await sos.pick(24);
  expect(shownHotkeys(settings)).toEqual(withAnSosKey);
});
