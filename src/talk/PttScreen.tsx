/*
 * Lays out the talk screen. `PttScreen` gets one `TalkScreen` and shares it between the layout and
 * the dialog for reconnecting. `TalkLayout` decides what is shown from the tuning state, the
 * rights, the calls for help and two sizes: `room`, which is what the tab has, and `window`. It
 * measures what is left between the news and the edge, and `TalkPlace` puts the talk button there.
 * The panels at the sides stand in error boundaries of their own.
 */
import { useEffect, useRef, useState } from 'react';
import { usePermissions } from '../account/rights/usePermissions.ts';
import { SocketBloc } from '../channel/bloc/SocketBloc.ts';
import { LazyChatScopesScreen } from '../inbox/LazyChatScopesScreen.tsx';
import { LazyPeopleScreen } from '../inbox/LazyPeopleScreen.tsx';
import { channelOnScreen } from '../navigation/channelOnScreen.ts';
import { getIt } from '../services.ts';
import { BuildErrorBoundary } from '../ui/elements/BuildErrorBoundary.tsx';
import type { AppResponsive } from '../ui/layout/AppResponsive.ts';
import { AppResponsiveBuilder } from '../ui/layout/AppResponsiveBuilder.tsx';
import { useResponsive } from '../ui/layout/useResponsive.ts';
import { useIsLookedAt } from '../ui/pages/useIsLookedAt.ts';
import { t } from '../ui/texts/PttLocalizations.ts';
import { useToastsStandAside } from '../ui/toasts/useToastsStandAside.ts';
import { useValue } from '../ui/useValue.ts';
import { type ButtonRoom, placeTheButton, talkButtonSize } from './button/talkButtonSize.ts';
import { useButtonRoom } from './button/useButtonRoom.ts';
import { fanFor } from './controls/fanFor.ts';
import { PttControlsSpeedDial } from './controls/PttControlsSpeedDial.tsx';
import { SosButton } from './controls/SosButton.tsx';
import { TalkActions } from './controls/TalkActions.tsx';
import { WatchActionRow } from './controls/WatchActionRow.tsx';
import { ChannelControl } from './elements/ChannelControl.tsx';
import { ChannelNews } from './elements/ChannelNews.tsx';
import { FloorStatus, PttMainPanel, SpeakerLink } from './elements/PttMainPanel.tsx';
import styles from './PttScreen.module.css';
import { FloatingReactionsOverlay } from './reactions/FloatingReactionsOverlay.tsx';
import { ReactionTray } from './reactions/ReactionTray.tsx';
import { ReconnectingDialog } from './reconnecting/ReconnectingDialog.tsx';
import { SosOnTheChannel } from './sos/SosOnTheChannel.tsx';
import { TuningState } from './tuning/TuningState.ts';
import { useLostFocus } from './useLostFocus.ts';
import { type TalkScreen, useTalkScreen } from './useTalkScreen.ts';
import { WhisperInPassing } from './WhisperInPassing.tsx';

/** Tune to a channel, join it, hold the button and talk. */
export function PttScreen() {
  const screen = useTalkScreen();
  return (
    <>
      <AppResponsiveBuilder fill>{(room) => <TalkLayout room={room} screen={screen} />}</AppResponsiveBuilder>
      <ReconnectingDialog tuning={screen.tuning} />
      <WhisperInPassing />
    </>
  );
}

/**
 * `room` settles the shape and whether this is a watch, while `window` settles whether there are
 * side panels and how large the button is. The two differ by the bars around the tab, so one can't
 * stand in for the other.
 */
function TalkLayout({ room, screen }: { room: AppResponsive; screen: TalkScreen }) {
  const isJoined = TuningState.isJoined(useValue(screen.tuning.state));
  const window = useResponsive();
  const { isWatch } = room;
  const { usersTab: mayShowPeople, chatHasAnything } = usePermissions();
  // Where the panel is not shown to somebody who may see people, `TalkActions` is told to offer
  // them instead. The two conditions have to stay opposites, or people would be there twice or not
  // at all.
  const showsPeople = mayShowPeople && window.usesPttSidePanels;
  const callsForHelp = useValue(getIt.get(SocketBloc).sosCalls).length;
  const isHelpCalledFor = callsForHelp > 0;
  // There is room for one card only, and the call for help comes first.
  const hidesTheFloor = isHelpCalledFor && (isWatch || (isJoined && window.height / window.textScale < 600));
  // A watch with 170 to spare puts the status and the actions in one row, and one with 180 does
  // not.
  const isOneRow = isWatch && room.height < 180;
  const talk = useRef<HTMLDivElement>(null);
  const news = useRef<HTMLDivElement>(null);
  const [fanIsOpen, setFanIsOpen] = useState(false);
  // Measured from the two elements, and again with the fan open or closed. As long as there is no
  // measure, the talk area stays empty, though its element is there to be measured.
  const place = useButtonRoom(talk, news, fanIsOpen);
  // Setting state while rendering makes React render again at once, before the children are drawn.
  // The check of `fanIsOpen` keeps this from going round for ever. Without this line, a fan left
  // open would be open again on the next channel.
  if (fanIsOpen && !isJoined) setFanIsOpen(false);
  useToastsStandAside(room, fanIsOpen);
  // The hook has to stay on the left of `&&`: on the right it would be skipped on some renders,
  // which React does not allow.
  const showsTheChannel = useIsLookedAt() && (isJoined || isWatch);
  useEffect(() => {
    channelOnScreen.next(showsTheChannel);
    // Runs before each change of the value and when the screen goes, so nobody is left believing
    // that the channel is still on the screen.
    return () => channelOnScreen.next(false);
  }, [showsTheChannel]);
  // In a low window, such as an enlarged page, they would be out of sight.
  useEffect(() => {
    // A watch, a low room and a roomy one have a shape and are left alone. A room of 400 by 600
    // has none, so there the news is scrolled into view, and `nearest` moves nothing that is
    // already visible.
    if (callsForHelp > 0 && !shapeOf(room)) news.current?.scrollIntoView({ block: 'nearest' });
  }, [callsForHelp, room]);
  // The fan is fitted to the free height that the button gets too, not to the height of the whole
  // screen.
  const fan = place && fanFor({ width: place.width, height: place.free });
  return (
    <div className={styles.screen} data-shape={shapeOf(room)}>
      {showsPeople && (
        <aside className={styles.people} aria-label={t('ptt.users')}>
          <BuildErrorBoundary>
            <LazyPeopleScreen besideTheChat />
          </BuildErrorBoundary>
        </aside>
      )}
      <div className={styles.stack}>
        <div className={styles.channel}>
          <ChannelControl tuning={screen.tuning} compact={isWatch} />
        </div>
        <div ref={news} className={styles.floor} data-one-row={isOneRow || undefined}>
          {isJoined && !isWatch && <Reactions reactions={screen.reactions} />}
          {isJoined && !isWatch && <ChannelNews />}
          {isWatch && <SosOnTheChannel compact />}
          {!hidesTheFloor && <FloorStatus talkButton={screen.talkButton} short={isWatch} />}
          {!isWatch && <SpeakerLink talkButton={screen.talkButton} />}
          {isWatch && (isJoined ? <WatchActionRow compact={isOneRow} /> : <SosButton />)}
        </div>
        <div ref={talk} className={styles.talk}>
          {place && fan && (
            <div style={{ height: place.free }}>
              <TalkPlace
                {...{ screen, window, isJoined, isWatch, place }}
                bars={window.height - room.height}
              />
              {!isJoined && !isWatch && (
                <div className={styles.sos}>
                  <SosButton isByItself />
                </div>
              )}
              {isJoined && !isWatch && (
                <>
                  <div className={styles.fan}>
                    <PttControlsSpeedDial
                      {...fan}
                      isOpen={fanIsOpen}
                      onToggle={() => setFanIsOpen(!fanIsOpen)}
                    />
                  </div>
                  <div className={styles.actions}>
                    <TalkActions
                      showsPeople={mayShowPeople && !showsPeople}
                      onReact={() => screen.reactions.toggleTray()}
                    />
                  </div>
                </>
              )}
            </div>
          )}
        </div>
      </div>
      {chatHasAnything && window.usesPttSidePanels && (
        <section className={styles.chat} aria-label={t('ptt.chat')}>
          {/* A chat that can't be loaded or drawn must not take the talk button with it. */}
          <BuildErrorBoundary>
            <LazyChatScopesScreen />
          </BuildErrorBoundary>
        </section>
      )}
      <FloatingReactionsOverlay controller={screen.reactions.floating} />
    </div>
  );
}

interface TalkPlaceProps {
  screen: TalkScreen;
  window: AppResponsive;
  isJoined: boolean;
  isWatch: boolean;
  place: ButtonRoom;
  /** How much of the window's height stands above the tab. */
  bars: number;
}

/**
 * Places the talk button and sizes it. Before they have joined it sets no style of its own and
 * leaves the place to the style sheet.
 */
function TalkPlace({ screen, window, isJoined, isWatch, place, bars }: TalkPlaceProps) {
  const { core, middle, centre, below } = placeTheButton(window, place, bars);
  const button = useRef<HTMLDivElement>(null);
  // Watches the element around the button, which stays the same one when `isJoined` changes.
  useLostFocus(button, isJoined);
  // The box is twice as wide as the distance to the centre, so its middle falls on that centre.
  // With a centre of 120 in a place 360 wide, 200 * 120 / 360 gives about 67%, which is 240, and
  // half of that is 120. The height works in the same way. The zoom is the ratio to the button's
  // size on the whole screen: a core of 90 against 120 gives 0.75.
  const style = isJoined && {
    width: `${(200 * centre) / place.width}%`,
    height: `${(200 * middle) / place.free}%`,
    zoom: core / talkButtonSize(window, 'theWholeScreen').core,
  };
  return (
    <div
      ref={button}
      className={styles.button}
      style={style || undefined}
      data-over-sos={!(isJoined || isWatch) || undefined}
    >
      <PttMainPanel {...screen} compact={isWatch} below={below} />
    </div>
  );
}

/**
 * Listens to the tray here, so that opening it does not draw the whole layout again.
 */
function Reactions({ reactions }: Pick<TalkScreen, 'reactions'>) {
  if (!useValue(reactions.isTrayOpen)) return null;
  return (
    <ReactionTray onSend={(reaction) => reactions.send(reaction)} onClose={() => reactions.closeTray()} />
  );
}

/** `low`: a phone that lies on its side has no room for everything one below the other. */
function shapeOf({ isWatch, width, height }: AppResponsive): 'watch' | 'low' | 'roomy' | undefined {
  // The watch comes first, because its size could match the other rules too.
  if (isWatch) return 'watch';
  // Both limits are exclusive: 800 by 400 is low, while 540 by 400 has no shape. A roomy one
  // starts at exactly 600 by 700.
  if (height < 470 && width > 540) return 'low';
  return width >= 600 && height >= 700 ? 'roomy' : undefined;
}
