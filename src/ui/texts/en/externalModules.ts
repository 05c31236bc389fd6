/**
 * Describes add-on devices and services, what each can do and how to ask a manager for one. Five
 * modules share one pattern: a prefix such as `wearableButton.` followed by `name`, `kind`,
 * `what`, `summary`, `connect` and `worksWith`; a new module needs all six to match. Abilities
 * under `cap.` come in pairs, so `cap.battery` is the title and `cap.batteryWhat` its explanation.
 * The underscores belong to the key, and since `text` shows an unknown key as it is, a misspelt
 * one appears on screen. In `message`, {branch} takes the filled-in `messageBranch` with its own
 * leading space: " (A1)" gives "our branch (A1) use".
 */
export const externalModules = {
  title: 'External modules',
  introTitle: 'Connect a Corvane module',
  intro:
    'Connect a Corvane module to take push to talk past the phone: onto your wrist, into your vehicles, into your control room and onto your safety gear. Each one works with the app you already use, with the same channels, the same people and the same SOS.',
  noneConnected:
    'No module is connected to this phone. Your branch manager can tell you which modules your branch uses.',
  groupModules: 'Corvane modules',
  notConnected: 'Not connected',
  statusExplain:
    'This module is not connected to this phone. Your branch manager can tell you which modules your branch uses.',
  more: 'Tell me more',
  sectionDoes: 'What it does',
  sectionConnect: 'How it works with Corvane',
  sectionWorksWith: 'What it works with',
  sectionAsk: 'Want it for your team?',
  askBody:
    'Tell your branch manager. They decide which modules your branch uses. You can copy a short request to send them.',
  copy: 'Copy a request for your manager',
  copied: 'Request copied',
  copiedHint: 'Paste it into a message to your branch manager.',
  message: 'Hello. Could our branch{branch} use the Corvane {name} module? Thank you.',
  messageBranch: ' ({code})',
  adminDecides: 'Your branch manager decides which modules your branch can use.',
  noPermission: 'This page asks this phone for no permission.',
  'link.nearPhone': 'Works with one phone close by. Ask your branch manager how to connect it.',
  'link.branchAdministrator':
    'Set up once for the whole branch by your branch manager. Nothing to do on this phone.',
  'wearableButton.name': 'Wearable PTT button',
  'wearableButton.kind': 'Wearable',
  'wearableButton.what':
    'A small talk button on your wrist, vest or bag strap. Talk on your channel without taking out your phone.',
  'wearableButton.summary':
    'A light button you wear. Press it to talk on your current channel, hold it to send an SOS, and keep your phone in your pocket.',
  'wearableButton.connect':
    'It works with your phone over a short range wireless link, the way a headset does. If it needs a phone permission, Corvane asks you first and says why.',
  'wearableButton.worksWith': 'The Corvane app on Android and iPhone, with any channel your account can use.',
  'vehicleGateway.name': 'Vehicle radio gateway',
  'vehicleGateway.kind': 'Vehicle',
  'vehicleGateway.what':
    'Joins the two way radio in a vehicle to your Corvane channels, so radio users and app users talk together.',
  'vehicleGateway.summary':
    'A box installed in a vehicle. It carries talk between the vehicle radio and a Corvane channel, and lets the driver use the vehicle speaker and microphone.',
  'vehicleGateway.connect':
    'It is installed in the vehicle and added to your branch by your branch manager, from the branch panel. It uses its own mobile data, so it works without a phone in the vehicle.',
  'vehicleGateway.worksWith':
    'Common two way vehicle radios, and every Corvane channel your branch sets up for it.',
  'speakerMicrophone.name': 'Rugged speaker microphone',
  'speakerMicrophone.kind': 'Audio accessory',
  'speakerMicrophone.what':
    'A tough shoulder microphone with a big talk button and a loud speaker, made for rain, dust and drops.',
  'speakerMicrophone.summary':
    'Clip it to your shoulder or collar. Talk with one big button, hear clearly in loud places, and keep working in bad weather.',
  'speakerMicrophone.connect': 'It works with your phone the way a headset does, wireless or by cable.',
  'speakerMicrophone.worksWith':
    'The Corvane app on Android and iPhone. It also follows the talk button settings you already have in Settings.',
  'dispatchBridge.name': 'Dispatch console bridge',
  'dispatchBridge.kind': 'Control room',
  'dispatchBridge.what':
    'Links a control room dispatch console to Corvane, so dispatchers hear and talk to teams in the field.',
  'dispatchBridge.summary':
    'For the control room. It brings Corvane channels into the dispatch console your team already uses, so a dispatcher can follow many channels and answer from one desk.',
  'dispatchBridge.connect':
    'It is set up once for the whole branch by your branch manager. Nothing changes on this phone: you talk on your channels as you do now.',
  'dispatchBridge.worksWith':
    'Standard dispatch consoles used in control rooms, and the channels your branch gives the control room.',
  'safetyBeacon.name': 'Sensor and panic beacon',
  'safetyBeacon.kind': 'Safety',
  'safetyBeacon.what':
    'A small beacon that sends an SOS through Corvane when you press it, or when it senses a fall or no movement.',
  'safetyBeacon.summary':
    'Wear it or keep it on your gear. One press sends an SOS to your team, and it can raise the alarm by itself after a fall or a long time without movement.',
  'safetyBeacon.connect':
    'It works with your phone over a short range wireless link and sends its alarm through Corvane. If it needs a phone permission, Corvane asks you first and says why.',
  'safetyBeacon.worksWith':
    'The Corvane app on Android and iPhone, with the SOS settings your branch has turned on.',
  'cap.talk_button': 'Press to talk',
  'cap.talk_buttonWhat': 'Talk on your current channel with one press.',
  'cap.sos_button': 'SOS button',
  'cap.sos_buttonWhat': 'Hold it to send an SOS, with the same rules as the app.',
  'cap.channel_switch': 'Change channel',
  'cap.channel_switchWhat': 'Move to the next channel without looking at the phone.',
  'cap.battery': 'Battery in the app',
  'cap.batteryWhat': 'See how much charge the button has left.',
  'cap.radio_bridge': 'Radio and app together',
  'cap.radio_bridgeWhat': 'Radio users and app users hear each other on one channel.',
  'cap.vehicle_audio': 'Vehicle speaker and microphone',
  'cap.vehicle_audioWhat': 'Talk and listen through the vehicle.',
  'cap.hands_free': 'Hands free',
  'cap.hands_freeWhat': 'Keep both hands on the wheel while you talk.',
  'cap.fleet_list': 'Vehicles in your branch',
  'cap.fleet_listWhat': 'Your branch manager sees which vehicles have one.',
  'cap.big_button': 'Big talk button',
  'cap.big_buttonWhat': 'Easy to find and press, even with gloves on.',
  'cap.loud_speaker': 'Loud speaker',
  'cap.loud_speakerWhat': 'Hear your team clearly in loud places.',
  'cap.clear_voice': 'Clear voice',
  'cap.clear_voiceWhat': 'A microphone that cuts wind and background noise.',
  'cap.tough_build': 'Made for hard work',
  'cap.tough_buildWhat': 'Built for rain, dust and drops.',
  'cap.many_channels': 'Many channels at once',
  'cap.many_channelsWhat': 'Follow several channels from one desk.',
  'cap.talk_to_teams': 'Talk to a team or one person',
  'cap.talk_to_teamsWhat': 'Answer a whole channel or one person in the field.',
  'cap.alarm_desk': 'SOS on the desk',
  'cap.alarm_deskWhat': 'See and answer an SOS as soon as it comes in.',
  'cap.branch_rules': 'Your branch rules',
  'cap.branch_rulesWhat': 'Who can hear and talk follows what your branch sets.',
  'cap.panic_press': 'One press SOS',
  'cap.panic_pressWhat': 'One firm press sends an SOS to your team.',
  'cap.fall_alert': 'Fall alert',
  'cap.fall_alertWhat': 'Raises the alarm if it senses a hard fall.',
  'cap.still_alert': 'No movement alert',
  'cap.still_alertWhat': 'Raises the alarm after a long time without movement.',
  'cap.sos_rules': 'Your SOS settings',
  'cap.sos_rulesWhat': 'Uses the SOS timer and settings your branch already has.',
} as const;
