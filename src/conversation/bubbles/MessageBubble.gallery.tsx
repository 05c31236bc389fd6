/*
 * Shows message bubbles in the component gallery, in most of the states they can take. Each
 * example is a list of raw messages in the form the server sends; `Bubbles` reads them with the
 * same `readChatMessages` as the app, folds those that belong together and draws a row for each.
 * The actions only say in a toast what would happen, except for reactions, which really change the
 * state held here.
 */
import { useState } from 'react';
import { aMessage } from '../../messages/ChatMessage.fixture.ts';
import { type ChatMessage, readChatMessages } from '../../messages/ChatMessage.ts';
import { foldSendsTogether } from '../../messages/foldSendsTogether.ts';
import type { GalleryPage } from '../../ui/gallery/GalleryPage.ts';
import { AppNotifications } from '../../ui/toasts/AppNotifications.ts';
import { guessReactions } from '../actions/guessReactions.ts';
import { PinnedMessageBar } from '../thread/PinnedMessageBar.tsx';
import type { BubbleActions } from './BubbleProps.ts';
import { CallEventLine } from './CallEventLine.tsx';
import { MessageBubble } from './MessageBubble.tsx';
import { sampleMedia, WithAnAccount } from './media/sampleMedia.fixture.tsx';
import { SwipeToReply } from './SwipeToReply.tsx';
import { sameRun } from './sameRun.ts';

/**
 * One fixed moment for all samples, so that the clock times do not depend on when the gallery is
 * opened.
 */
const at = '2026-03-05T09:07:00Z';
const say = (what: string) => AppNotifications.instance.info(what);
const ben = { id: 2, name: 'Ben' };
const mina = { id: 3, name: 'Mina' };
/**
 * Spread into a sample to make it come from a named system. A sample with `origin` alone shows a
 * system without a name.
 */
const system = { origin: 'system', system_name: 'Dispatch' };

function Bubbles({ sent, marked = '' }: { sent: object[]; marked?: string }) {
  // Fills in what a sample leaves out: an id from its position, starting at 1, and Ben as the
  // sender. The sample is spread last, so its own fields win. This runs only at the first render;
  // later the state is the truth, as reactions change it.
  const [messages, setMessages] = useState(() =>
    readChatMessages(sent.map((one, index) => ({ id: index + 1, sender_id: 2, sender: 'Ben', at, ...one }))),
  );
  // Built anew at each render, so `react` works on the messages of that render.
  const actions: BubbleActions = {
    showQuoted: () => say('Goes to the quoted message'),
    openPerson: (userId) => say(`Opens the profile of ${userId}`),
    openMenu: () => say('Opens the menu'),
    openPlace: () => say('Opens the place'),
    stopSharing: () => say('Stops sharing'),
    openMedia: () => say('Opens it'),
    fetchVideo: () => say('Fetches the video'),
    stopVideo: () => say('Stops the download'),
    choose: () => say('Chooses it'),
    refresh() {},
    showWhoReacted: () => say('Shows who reacted'),
    // Replaces only the message with this id and keeps the others as the same objects. The new
    // reactions come from `guessReactions`, as no server answers here.
    react: ({ id, reactions }, mark) =>
      setMessages(
        messages.map((one) =>
          one.id === id ? { ...one, reactions: guessReactions(reactions, mark, messages) } : one,
        ),
      ),
  };
  // At the top and the bottom there is no neighbour, so `other` is undefined and the run begins or
  // ends there.
  const continues = (one: ChatMessage, other?: ChatMessage) => other !== undefined && sameRun(one, other);
  // Folding comes before the runs are worked out, so an album counts as one row. Each row is the
  // list of its messages.
  const rows = foldSendsTogether(messages).map((entry) => entry.messages);
  // The first message stands for its row: it gives the key and the side, and it is what the
  // neighbours are compared with. `together` is passed only for two messages or more, and then
  // includes the first one again. A single row is both the first and the last of its run. The
  // first row poses as the current match of a search.
  return rows.map(([message, ...others], index) => (
    <SwipeToReply key={message.id} enabled mine={message.mine} onReply={() => say('Starts a reply')}>
      <MessageBubble
        message={message}
        {...(others.length > 0 && { together: [message, ...others] })}
        firstOfRun={!continues(message, rows[index - 1]?.[0])}
        lastOfRun={!continues(message, rows[index + 1]?.[0])}
        inSystemThread={false}
        choosing={false}
        marked={marked}
        isCurrentMatch={index === 0}
        actions={actions}
      />
    </SwipeToReply>
  ));
}

/**
 * Gives back a component and not an element, as the examples are drawn later. The account around
 * it is there for the bubbles that need one.
 */
function shown(sent: object[], marked = '') {
  return () => (
    <WithAnAccount>
      <Bubbles sent={sent} marked={marked} />
    </WithAnAccount>
  );
}

/**
 * Repeats the samples as the person's own, after all of the others: two samples become four
 * messages, the last two with `mine`. The ids are given only afterwards, in `Bubbles`, so the
 * copies do not clash with them.
 */
const onBothSides = (...sent: object[]) => [...sent, ...sent.map((one) => ({ ...one, mine: true }))];

/**
 * The key of each example is its title. 'Timed pictures' makes its samples when it is drawn and
 * not when the module loads, unlike the other lists. The samples go through the reader, so they
 * must keep the field names of the wire, such as `reply_to`, and not those of `ChatMessage`.
 */
export const page: GalleryPage = {
  title: 'MessageBubble',
  about: 'One message of a conversation.',
  examples: {
    Runs: shown([
      { body: 'Morning!' },
      { body: 'The crane at berth four is out of order until the electrician has been, so use the ramp.' },
      { body: 'Ok?', edited: true, pinned: true },
      { body: 'On my way 👍🏽', mine: true, read: true },
      { body: 'Ten minutes\nMaybe twelve', mine: true, edited: true },
      { body: 'سلام، جرثقیل اسکلهٔ چهار تا ظهر کار نمی‌کند. لطفاً از رمپ استفاده کنید.' },
      { body: 'باشه، ممنون', mine: true },
    ]),
    'Links, markup and found words': shown(
      onBothSides({ body: 'The plan is at www.example.org/plan. <b>Read</b> the Plan!' }),
      'plan',
    ),
    'Calls for help': shown([
      { kind: 'sos', rights: { see_sos: true }, sos: { latitude: 60.39, longitude: 5.32, accuracy_m: 35 } },
      { kind: 'sos', sos: { asked_at: at } },
      {
        kind: 'sos',
        mine: true,
        rights: { see_sos: true },
        sos: {
          asked_at: at,
          latitude: 60.39,
          longitude: 5.32,
          position_source: 'last_known',
          position_at: at,
        },
      },
    ]),
    'Replies and forwards': shown(
      onBothSides(
        {
          body: 'Yes',
          reply_to: { id: 1, sender: 'Mina', body: 'Is the north gate open after ten tonight?' },
        },
        { body: 'Too late', forwarded_from: 'Mina', reply_to: { id: 1, sender: 'Mina', deleted: true } },
      ),
    ),
    Reactions: shown(
      onBothSides({
        body: 'All containers are off.',
        reactions: [
          { emoji: '👍', count: 2, people: [ben, mina] },
          { emoji: '🎉', count: 1500, mine: true },
          { emoji: '❤️', count: 4 },
        ],
      }),
    ),
    Cards: shown(
      onBothSides(
        { contact: { user_id: 3, name: 'Mina Rahimi' } },
        { call: { call_id: 'a', outcome: 'answered', seconds: 187 } },
        { call: { call_id: 'b', outcome: 'missed' } },
        { is_timed: true },
        { body: 'CORVANE-LOCATION 60.39 5.32' },
        { live_location: { latitude: 60.39, longitude: 5.32, sharing: true, seconds_left: 900 } },
      ),
    ),
    Pictures: shown(sampleMedia.pictures),
    'Timed pictures': () => shown(sampleMedia.timedPictures())(),
    Albums: shown(sampleMedia.albums),
    'Videos and files': shown(onBothSides(...sampleMedia.videosAndFiles)),
    'Voice notes': shown(
      onBothSides(
        {
          attachment: {
            kind: 'voice',
            duration_ms: 14_000,
            levels: '0137986421124789975310025897642356875310',
          },
        },
        { attachment: { kind: 'voice', duration_ms: 75_000 } },
      ),
    ),
    'Systems and priorities': shown([
      { body: 'Clear the ramp, please.', priority: 'high' },
      { origin: 'system', body: 'Your shift begins at six.' },
      ...[0, 1, 2, 3, 4, 5].map((colour) => ({
        ...system,
        system_colour: colour,
        body: 'Gate two is open.',
      })),
      { ...system, author: 'Lena', priority: 'critical', body: 'Wind above 20 m/s: stop all lifts.' },
      { ...system, system_colour: 2, emergency_alert: { id: 1, status: 'active' }, body: 'Leave hall B.' },
    ]),
    'Between the bubbles': () => <CallEventLine text="Missed call" at={new Date(at)} />,
    // These skip the reader and are made with `aMessage`. The index serves as the id, so here the
    // ids run from 0 to 2.
    Pinned: () => (
      <PinnedMessageBar
        pinned={['Helmets on the quay', 'Gate code: ask Mina', 'Lunch at one'].map((body, id) =>
          aMessage({ id, body }),
        )}
        onOpen={({ body }) => say(`Goes to “${body}”`)}
      />
    ),
  },
};
