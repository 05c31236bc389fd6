/*
 * Reads a loosely shaped header into a fixed list of label and value pairs. A value without text
 * becomes 'unknown' or 'none', so the number and order of the rows stay the same.
 */
import { readList, readObject } from '../../host/readers.ts';
import { type JsonObject, textForm } from '../../network/contractReaders.ts';

/** What the phone says of itself, a line each. Support reads these words too, so they are the same in every language. */
export function phoneFacts(header: JsonObject): [label: string, value: string][] {
  // The || catches an empty text as well as a missing group or key. Without a device group the
  // Phone row reads 'unknown unknown'.
  const fact = (group: string, key: string) => textForm(readObject(header[group])?.[key]) || 'unknown';
  const headset = readObject(header.headset);
  // Entries that readObject turns into null go here, so the Headset row can read name and type
  // directly.
  const connected = readList(headset?.connected)
    .map(readObject)
    .filter((one) => one !== null);
  // ThisPhoneCard uses the labels as React keys, so each must stay unique.
  return [
    ['Phone', `${fact('device', 'manufacturer')} ${fact('device', 'model')}`],
    ['Android', `${fact('os', 'android_release')} (API ${fact('os', 'sdk')})`],
    ['Skin', `${fact('os', 'skin')} ${fact('os', 'skin_version')}`],
    ['SoC', fact('device', 'soc')],
    ['App', `${fact('app', 'version_name')} (${fact('app', 'version_code')}) ${fact('app', 'build_mode')}`],
    ['Headset', connected.map((one) => `${textForm(one.name)} (${textForm(one.type)})`).join(', ') || 'none'],
    ['Buttons held', textForm(readObject(headset?.media_session)?.held) || 'unknown'],
    ['Audio mode', fact('audio', 'mode')],
    ['Battery exempt', fact('power', 'ignoring_battery_optimizations')],
    ['Background restricted', fact('power', 'background_restricted')],
    ['Standby bucket', fact('power', 'standby_bucket')],
    ['Full-screen alerts', fact('permissions', 'full_screen_intent')],
    ['Network', `${fact('network', 'type')} · VPN ${fact('network', 'vpn')}`],
    ['Phone country', fact('network', 'locale_country')],
  ];
}
