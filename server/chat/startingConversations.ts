/*
 * Holds the sample conversations for the two workplaces, as plain data. Every line says how many
 * minutes before the start it was written, so the chat looks recent whenever the server runs.
 * Small helpers build the lines and scripts, and each workplace gathers its scripts with its
 * groups, looks and prepared texts into one object, which startingChat turns into messages.
 * Nothing here is checked for rights, and a wrong handle or conversation only shows when the lines
 * are written.
 */
import type { Asked } from './Chatter.ts';
import { branchKey, teamKey } from './Conversation.ts';
import type { SampleName } from './media/samples.ts';
import type { Chat, SystemVoice } from './records.ts';

/**
 * What is left out takes its default in startingChat: no reactions, not pinned, not edited, no
 * file.
 */
export interface Line {
  /**
   * Counted back from the moment the line is written into the chat; a larger number is an older
   * message.
   */
  minutesAgo: number;
  /** A handle, or the system. */
  from: string | SystemVoice;
  /**
   * Empty where a picture or another file is sent without a caption.
   */
  body: string;
  /** It is a reply to the line before it. */
  answers?: true;
  /** By handle. */
  reactions?: Record<string, string>;
  pinned?: true;
  edited?: true;
  file?: SampleName;
  /** The same for the pictures that were sent together. */
  album?: string;
}

/** A conversation, named as one of its members would ask for it. */
export interface Script {
  /**
   * The handle of the member through whose eyes the conversation is looked up. It needn't be the
   * writer of any line.
   */
  seenBy: string;
  /**
   * The same fields a request would carry to name a conversation.
   */
  where: Asked;
  /**
   * Best listed by time: the lines are sorted by age before they are written, and a reply answers
   * whatever then comes just before it in its conversation.
   */
  lines: Line[];
}

type Beginning = Pick<Chat, 'groups' | 'looks'> & { prepared: string[]; scripts: Script[] };

/**
 * Minutes are the unit, so an hour is 60 and a day 1440. An age of 26 * hours - 4 is 1556 minutes,
 * four minutes after a line at 26 * hours.
 */
const hours = 60;
const days = 24 * hours;

/**
 * The extras are spread last, so they would also win over the first three values.
 */
function line(minutesAgo: number, from: Line['from'], body: string, more: Partial<Line> = {}): Line {
  return { minutesAgo, from, body, ...more };
}

function script(seenBy: string, where: Asked, lines: Line[]): Script {
  return { seenBy, where, lines };
}

/**
 * The number is the id of the other person, as the viewer would ask for them; the viewer is given
 * by handle.
 */
const between = (seenBy: string, recipient_user_id: number, lines: Line[]) =>
  script(seenBy, { scope: 'private', recipient_user_id }, lines);

/**
 * Such a conversation has no second person. Nobody can answer in it, as needed rights aside,
 * writeOnce turns down even a call for help there.
 */
const fromTheSystem = (seenBy: string, lines: Line[]) =>
  script(seenBy, { scope: 'private', peer: 'system' }, lines);

/**
 * The fuller of the two beginnings, with groups, looks and every kind of conversation. The group
 * ids given here are the ones inTheGroups asks for, and each viewer there must be among the
 * members, or the start fails.
 */
export function inTheMountains(): Beginning {
  return {
    groups: [
      {
        id: 1,
        name: 'Winter training',
        icon: 'flag',
        about: 'Dates, kit and lifts for the avalanche and rope days.',
        members: [1, 2, 3, 6, 7, 9],
        runBy: [1],
        announcesOnly: false,
        prepared: ['Count me in', 'I need a lift'],
      },
      {
        id: 2,
        name: 'Duty roster',
        icon: 'night',
        about: 'Who is on call. The control room writes here.',
        members: [1, 2, 3, 4, 5, 6, 7, 8],
        runBy: [5],
        announcesOnly: true,
        prepared: [],
      },
    ],
    looks: {
      [teamKey('TARNFELL', 'Medics')]: {
        name: 'Medics',
        icon: 'health',
        colour: '',
        saying: 'Warm, dry and talking.',
      },
      [branchKey('LAKESIDE')]: { name: 'Lakeside', icon: 'shield', colour: '', saying: 'Eyes on the water.' },
    },
    prepared: ['On my way', 'Arrived', 'All clear', 'Need more hands', 'Back at base'],
    scripts: [...onTheChannels(), ...inTheTeams(), ...inTheGroups(), ...inPrivate()],
  };
}

/**
 * The replies show how answers works: the line at 92 minutes answers the one at 95, its nearest
 * earlier neighbour in the channel. The two pictures of the album share both their minute and the
 * album's name, and stay in the order written here because sorting keeps ties as they are.
 */
function onTheChannels(): Script[] {
  const weather = { system_name: 'Weather desk', system_id: 1, system_colour: 1 };
  return [
    script('amara', { scope: 'channel', channel_id: '11' }, [
      line(
        2 * days,
        'priya',
        'Radio check every morning at 08:00. Answer with your name and where you are.',
        {
          pinned: true,
        },
      ),
      line(26 * hours, 'tomasz', 'The footbridge below Raven Crag is iced over. Take the ford.', {
        reactions: { amara: '👍', jonas: '👍', leila: '🙏' },
      }),
      line(26 * hours - 4, 'kofi', 'Can the truck get as far as the ford?', { answers: true }),
      line(26 * hours - 7, 'tomasz', 'With chains, yes.'),
      line(95, 'priya', 'Two walkers overdue on the east ridge, last seen at the cairn.'),
      line(92, 'amara', 'Jonas and I are going up from the car park.', { answers: true }),
      line(41, 'jonas', 'Found them at the shelter. Cold, but both can walk.', {
        reactions: { priya: '❤️', mei: '❤️', amara: '👏' },
      }),
      line(38, 'mei', 'Well done. Bring them by the base, I would like a look at them.'),
    ]),
    script('amara', { scope: 'channel', channel_id: '12' }, [
      line(30 * hours, 'jonas', 'From this morning: the ridge and the ford.', {
        file: 'ridge.jpg',
        album: 'walk',
      }),
      line(30 * hours, 'jonas', '', { file: 'ford.jpg', album: 'walk' }),
      line(29 * hours, 'amara', 'The light in the hut works again.', { file: 'hut.jpg' }),
      line(28 * hours, 'jonas', '', { file: 'clip.mp4' }),
      line(27 * hours, 'amara', '', { file: 'kit-list.txt' }),
      line(26 * hours, 'jonas', 'The test tone of the new radio.', { file: 'note.m4a' }),
      line(5 * hours, 'jonas', 'The gate on the forest road is locked again. The key is in the truck.'),
    ]),
    script('amara', { scope: 'channel', channel_id: '15' }, [
      line(7 * hours, weather, 'Snow above 600 m from the afternoon. Gusts of 70 km/h on the tops.'),
    ]),
  ];
}

/**
 * A team or a branch is named by its scope alone, without an id, so the viewer decides which one
 * is meant. That is why scripts with the same scope have different viewers.
 */
function inTheTeams(): Script[] {
  return [
    script('amara', { scope: 'team' }, [
      line(27 * hours, 'amara', 'Kit check on Thursday at 18:30. Bring your harness and both lamps.', {
        edited: true,
      }),
      line(27 * hours - 9, 'jonas', 'I will bring the spare batteries.', {
        answers: true,
        reactions: { amara: '👍' },
      }),
    ]),
    script('mei', { scope: 'team' }, [
      line(9 * hours, 'diego', 'Both oxygen bottles are filled and back in the bag.'),
    ]),
    script('tomasz', { scope: 'team' }, [
      line(30 * hours, 'leila', 'The blue rope has a soft spot. I took it out.'),
    ]),
    script('amara', { scope: 'branch' }, [
      line(3 * days, 'priya', 'The new avalanche bulletin is out: https://bulletin.example/tarnfell'),
      line(2 * days, 'amara', 'Samuel and Inês start with us this week. Say hello when you see them!', {
        reactions: { jonas: '🎉', mei: '🎉', kofi: '👋' },
      }),
      line(23 * hours, 'leila', 'For the sign at the visitor centre, in Persian:'),
      line(23 * hours - 1, 'leila', 'مسیر قله به دلیل برف بسته است. لطفاً از راه دره بروید.'),
      line(22 * hours, 'priya', 'Thank you, it goes up today.', { answers: true }),
    ]),
  ];
}

/**
 * The second group lets only those who run it write. Its line gets in regardless of who wrote it,
 * because startingChat doesn't ask for that right.
 */
function inTheGroups(): Script[] {
  return [
    script('amara', { scope: 'group', group_id: 1 }, [
      line(4 * days, 'amara', 'Avalanche day is on the 14th. We meet at the base at 07:30.', {
        pinned: true,
      }),
      line(4 * days - 25, 'sofia', 'May two of us from the lake join in?'),
      line(4 * days - 31, 'amara', 'Of course. We have transceivers for everybody.', { answers: true }),
      line(20 * hours, 'tomasz', 'Worth reading beforehand: https://training.example/probe-lines'),
    ]),
    script('amara', { scope: 'group', group_id: 2 }, [
      line(2 * days + 3 * hours, 'priya', 'On call this week: Amara, Jonas and Mei. Kofi drives.'),
    ]),
  ];
}

function inPrivate(): Script[] {
  // An object in place of a handle makes the line a system message with no sender; its fields
  // travel to the reader along with the message.
  const office = { system_name: 'Control room', author: 'Priya Nair', system_id: 2, system_colour: 2 };
  // One line used in two scripts. It is only read while writing, so each person gets a message of
  // their own with its own id and receipts.
  const radios = line(
    3 * days + hours,
    office,
    'Your radio is due for its yearly check. Hand it in by Friday.',
  );
  // Ages can also be added up: 2 * days + 40 is 20 minutes later than 2 * days + hours, which
  // makes it the answer in time.
  return [
    between('amara', 2, [
      line(25 * hours, 'jonas', 'Could you take my Saturday? My sister is visiting.'),
      line(25 * hours - 6, 'amara', 'Yes, if you take my Tuesday.', { answers: true }),
      line(25 * hours - 8, 'jonas', 'Deal. Thank you!', { reactions: { amara: '👍' } }),
      line(22, 'amara', 'Good work up there today.'),
    ]),
    between('amara', 3, [
      line(2 * days + hours, 'amara', 'Do we have enough heat packs for the weekend?'),
      line(2 * days + 40, 'mei', 'Two boxes. I have ordered a third.'),
    ]),
    between('jonas', 8, [line(28 * hours, 'kofi', 'You left your gloves in the truck.')]),
    fromTheSystem('amara', [radios]),
    fromTheSystem('jonas', [radios]),
  ];
}

/**
 * A small beginning without groups or looks, to be used where the workplace is the harbour.
 * Channel and person ids differ from those in the mountains and must exist in that organisation.
 */
export function inTheHarbour(): Beginning {
  return {
    groups: [],
    looks: {},
    prepared: ['Lines fast', 'Berth clear'],
    scripts: [
      script('amara', { scope: 'channel', channel_id: '51' }, [
        line(3 * hours, 'henrik', 'The ferry takes berth 2 tonight. High water is at 23:10.'),
      ]),
      between('amara', 102, [line(days, 'henrik', 'The night log is on my desk.')]),
    ],
  };
}
