/*
 * Asks where messages shall go, in one sheet or two. The first offers the choices that the
 * account's rights leave, and most of them close it with a finished target. The choice of a person
 * closes it with a mere marker, which opens a second sheet to pick somebody.
 */
import type { ReactNode } from 'react';
import { valueOrNull } from '../../../chat/ChatResult.ts';
import { type CloseModal, showAdaptiveModal } from '../../../ui/layout/modals.ts';
import { PickAPersonPanel } from '../../PickAPersonPanel.tsx';
import { SheetFrame } from '../../SheetFrame.tsx';
import type { ChatThread } from '../../thread/ChatThread.ts';
import { SheetNote } from '../sheets/SheetNote.tsx';
import { whileOpen } from '../whileOpen.ts';
import type { ForwardTarget } from './ForwardTarget.ts';
import { forwardChoices } from './forwardChoices.ts';
import { SheetChoice } from './SheetChoice.tsx';

/** Gives nothing when the person closes either sheet. */
export async function askWhereToForward(
  thread: ChatThread,
  howMany: number,
): Promise<ForwardTarget | undefined> {
  // Null brings the note in place of the rows. The choices are worked out once, before the sheet
  // opens.
  const choices = forwardChoices(thread.visit);
  const target = await ask<ForwardTarget | 'person'>(thread, (close) => (
    <SheetFrame
      title={howMany === 1 ? 'Send this to' : `Send ${howMany} messages to`}
      subtitle={howMany === 1 ? null : 'They go in the order they were said.'}
    >
      {choices?.map(({ target, ...choice }) => (
        <SheetChoice key={choice.testId} {...choice} onPick={() => close(target)} />
      )) ?? <SheetNote>This account cannot write messages, so there is nowhere to send it.</SheetNote>}
    </SheetFrame>
  ));
  // A closed first sheet gives undefined, which passes straight through here, so the second one
  // opens for the marker only.
  return target === 'person' ? askWhichPerson(thread) : target;
}

function askWhichPerson(thread: ChatThread): Promise<ForwardTarget | undefined> {
  // The list is loaded by a search for the empty text. The picked person is turned into a private
  // conversation, so callers get the same shape as from the first sheet.
  return ask<ForwardTarget>(thread, (close) => (
    <SheetFrame title="Which person">
      <PickAPersonPanel
        load={async () => valueOrNull(await thread.chat.searchRecipients(''))}
        nobody="Nobody to send it to."
        onPick={({ userId, displayName }) =>
          close({ conversation: { scope: 'private', peer: userId }, name: displayName })
        }
      />
    </SheetFrame>
  ));
}

function ask<T>(thread: ChatThread, build: (close: CloseModal<T>) => ReactNode): Promise<T | undefined> {
  return showAdaptiveModal(whileOpen(thread, build), { maxWidth: 460 });
}
