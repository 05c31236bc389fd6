type ModuleLink =
  /** It works with one phone close by. */
  | 'nearPhone'
  /** Its branch's manager sets it up once, for everybody. */
  | 'branchAdministrator';

export type ExternalModule = (typeof externalModules)[number];

/** The hardware that the settings describe, in the order in which they show it. */
export const externalModules = [
  module('wearableButton', 'nearPhone', ['talk_button', 'sos_button', 'channel_switch', 'battery']),
  module('vehicleGateway', 'branchAdministrator', [
    'radio_bridge',
    'vehicle_audio',
    'hands_free',
    'fleet_list',
  ]),
  module('speakerMicrophone', 'nearPhone', ['big_button', 'loud_speaker', 'clear_voice', 'tough_build']),
  module('dispatchBridge', 'branchAdministrator', [
    'many_channels',
    'talk_to_teams',
    'alarm_desk',
    'branch_rules',
  ]),
  module('safetyBeacon', 'nearPhone', ['panic_press', 'fall_alert', 'still_alert', 'sos_rules']),
] as const;

function module<const Kind extends string, const Capability extends string>(
  kind: Kind,
  link: ModuleLink,
  capabilities: readonly Capability[],
) {
  const key = <const Part extends string>(part: Part) => `externalModules.${kind}.${part}` as const;
  return {
    kind,
    link,
    capabilities,
    nameKey: key('name'),
    kindKey: key('kind'),
    whatKey: key('what'),
    summaryKey: key('summary'),
    connectKey: key('connect'),
    worksWithKey: key('worksWith'),
  };
}
