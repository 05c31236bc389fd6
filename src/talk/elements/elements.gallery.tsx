/*
 * Fills a gallery page with the elements around the talk button, made from fixed data instead of a
 * live session. Each floor status starts as a small change laid over one quiet situation, which
 * the real view model turns into what the panel shows. The other elements get their props
 * directly, with callbacks that do nothing.
 */
import { BehaviorSubject } from 'rxjs';
import HandIcon from '~icons/material-symbols/front-hand-outline-rounded';
import { whyNotNow } from '../../channel/bloc/whyNotNow.ts';
import { noSocketRepository } from '../../channel/noSocketRepository.fixture.ts';
import { PttFloorControlState } from '../../channel/PttFloorControlState.ts';
import { SosModel } from '../../channel/records/SosModel.ts';
import type { WhisperModel } from '../../channel/records/WhisperModel.ts';
import type { SocketRepository } from '../../channel/SocketRepository.ts';
import '../../channel/session/noSessionHooks.fixture.ts';
import type { GalleryPage } from '../../ui/gallery/GalleryPage.ts';
import { CircleIconButton } from '../CircleIconButton.tsx';
import { PttControlStyle } from '../PttControlStyle.ts';
import { PttFloorStatusViewModel } from '../PttFloorStatusViewModel.ts';
import { ReactionTray } from '../reactions/ReactionTray.tsx';
import type { TalkSituation } from '../TalkSituation.ts';
import { ChannelBarNotice } from './ChannelBarNotice.tsx';
import { EmergencyBanner } from './EmergencyBanner.tsx';
import { JoinAChannelFirst } from './JoinAChannelFirst.tsx';
import { PttFloorStatusPanel } from './PttFloorStatusPanel.tsx';
import { RaisedHandsPanel } from './RaisedHandsPanel.tsx';
import { SpeakerLinkLine } from './SpeakerLinkLine.tsx';

/**
 * Shared by the examples; the one for JoinAChannelFirst spreads it to add its centring.
 */
const column = { display: 'grid', gap: 8, maxWidth: 480, margin: '0 auto' } as const;

/**
 * The base of each status: joined, allowed to talk, and the floor idle. It has to be a complete
 * TalkSituation, since the entries in situations name only what differs.
 */
const quiet: TalkSituation = {
  floor: PttFloorControlState.idle,
  speaker: 'Ada Lovelace',
  isJoined: true,
  isConnecting: false,
  mayTalk: true,
  isRestricted: false,
  whyNot: null,
  isMuted: false,
  voiceWay: 'open',
  isAlone: false,
  callForHelp: null,
  isInDistress: false,
  callersCutOff: [],
  speakersLink: 'good',
  isPressedElsewhere: false,
  cutOffBy: null,
  isHeldInVain: false,
  isKeyRefused: false,
  isSilent: false,
  isCut: false,
};
/**
 * Makes the floor and whyNot together, because the reason has to be worked out from the changed
 * floor. Both arguments are partial: change is laid over the idle floor, and session over the
 * fixture's repository.
 */
const now = (change: Partial<PttFloorControlState>, session: Partial<SocketRepository> = {}) => {
  const floor = { ...PttFloorControlState.idle, ...change };
  return { floor, whyNot: whyNotNow(floor, { ...noSocketRepository, ...session }) };
};
/**
 * Here myPriority, 204, is below holderPriority, 305. One of the situations raises it to 910 to
 * turn that round.
 */
const ada = { name: 'Ada Lovelace', socketId: 'ada', holderPriority: 305, myPriority: 204 };
const whisper = { ...ada, room: '', target: '', producerId: '' };

/**
 * Each entry is spread over quiet, so the empty one shows quiet itself. Those made by now bring
 * their own whyNot, while the plain ones keep the null from quiet.
 */
const situations: Partial<TalkSituation>[] = [
  {},
  now({ status: 'requesting', local: true }),
  now({ status: 'granted', local: true }),
  now({ status: 'granted', ...ada }),
  now({ status: 'granted', ...ada, myPriority: 910 }),
  now({}, { whisperToMe: new BehaviorSubject<WhisperModel | null>(whisper) }),
  now({}, { whisperingTo: new BehaviorSubject<string | null>('ada') }),
  now({ status: 'denied', reasonCode: 'ptt_not_allowed', local: true }),
  now({ status: 'reconnecting' }),
  { isMuted: true },
  { isSilent: true },
  { isCut: true },
  { isJoined: false, isConnecting: true },
  { isJoined: false },
];

/**
 * Returns a component rather than elements, so that the page can hold one for each size.
 */
const statuses = (short: boolean) => () => (
  <div style={column}>
    {situations.map((change) => {
      // The later spread wins: the entry for isMuted gives quiet with that one flag turned to
      // true.
      const shown = PttFloorStatusViewModel.fromFloor({ ...quiet, ...change });
      // The key is built from what the view model yields, so two situations need to differ in
      // line, hint or look.
      return <PttFloorStatusPanel key={shown.line + shown.hint + shown.look} floor={shown} short={short} />;
    })}
  </div>
);

/**
 * May come out empty, which is why the EmergencyBanner example checks it before putting it in the
 * list.
 */
const sos = SosModel.fromJson({ name: 'Ada Lovelace' });

export const page: GalleryPage = {
  title: 'Talk screen',
  about: 'What stands around the talk button.',
  examples: {
    PttFloorStatusPanel: statuses(false),
    'PttFloorStatusPanel on a watch': statuses(true),
    SpeakerLinkLine: () => <SpeakerLinkLine words="Ada Lovelace's network is weak" />,
    ReactionTray: () => <ReactionTray onSend={() => {}} onClose={() => {}} />,
    CircleIconButton: () => (
      <div style={{ display: 'flex', gap: 16 }}>
        <CircleIconButton label="Raise" icon={<HandIcon />} onTap={() => {}} />
        <CircleIconButton
          label="Lower"
          icon={<HandIcon />}
          onTap={() => {}}
          color={PttControlStyle.alarm}
          iconColor="#ffffff"
          attention
        />
      </div>
    ),
    // One name gives a plain panel. Four are more than the two that are named, so the second panel
    // is a button that opens the whole list.
    RaisedHandsPanel: () => (
      <div style={column}>
        <RaisedHandsPanel names={['Ada Lovelace']} />
        <RaisedHandsPanel names={['You', 'Ada Lovelace', 'Alan Turing', 'Grace Hopper']} />
      </div>
    ),
    // Without onEnd, the banner has no button for ending the call.
    EmergencyBanner: () => (
      <div style={column}>
        <EmergencyBanner calls={sos ? [sos] : []} />
      </div>
    ),
    // In turn: loading, an empty list and a failure. Only the last is given retry, so only it has
    // a button.
    ChannelBarNotice: () => (
      <div style={column}>
        <ChannelBarNotice loading failure={null} />
        <ChannelBarNotice loading={false} failure={null} />
        <ChannelBarNotice loading={false} failure="The server did not answer." retry={() => {}} />
      </div>
    ),
    // All three are given onJoin, so they are buttons and not the plain note.
    JoinAChannelFirst: () => (
      <div style={{ ...column, justifyItems: 'center' }}>
        <JoinAChannelFirst busy={false} onJoin={() => {}} />
        <JoinAChannelFirst busy onJoin={() => {}} />
        <JoinAChannelFirst compact busy={false} onJoin={() => {}} />
      </div>
    ),
  },
};
