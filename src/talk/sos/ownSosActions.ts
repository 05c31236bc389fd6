import { filter, firstValueFrom, skip, takeUntil } from 'rxjs';
import { OneVoicePath } from '../../calls/OneVoicePath.ts';
import { ChannelListBloc, isRead } from '../../channel/bloc/ChannelListBloc.ts';
import { SocketBloc } from '../../channel/bloc/SocketBloc.ts';
import { SocketRepository } from '../../channel/SocketRepository.ts';
import { OwnSos } from '../../channel/sos/OwnSos.ts';
import { goTo } from '../../navigation/goTo.ts';
import { quietly } from '../../network/quietly.ts';
import { getIt } from '../../services.ts';
import { isPageOpen, openPages } from '../../ui/pages/openPages.ts';

/** Its countdown, or how it stands. Null where they have made none. */
export function pageOf({ kind }: OwnSos): '/sos' | '/sos_speak' | null {
  if (kind === 'none') return null;
  return kind === 'counting' ? '/sos' : '/sos_speak';
}

/** Brings the person to their call for help. False where they have made none. */
export function showOwnSos(): boolean {
  const page = pageOf(getIt.get(SocketBloc).ownSos.value);
  if (page) void goTo(page);
  return page !== null;
}

/** The one where their call was out, or else that on the dial. The list may be long in coming: they can end it. */
export async function joinTheChannel(): Promise<void> {
  const isOver = getIt.get(SocketBloc).ownSos.pipe(
    skip(1),
    filter((sos) => !OwnSos.isOn(sos)),
  );
  const list = getIt.get(ChannelListBloc).state.pipe(
    filter((one) => one.channels.length > 0 || (isRead(one) && !one.failure)),
    takeUntil(isOver),
  );
  const isWanted = (await firstValueFrom(list, { defaultValue: null })) !== null;
  if (isWanted) await OneVoicePath.instance.hooks?.joinTheChannel(getIt.get(SocketRepository).sos.room);
}

/** Its page is gone when this is through: whoever calls for help in another way has nothing more to read there. */
export async function closeTheFailedSos(): Promise<void> {
  if (!OwnSos.hasFailed(getIt.get(SocketBloc).ownSos.value)) return;
  endOwnSos();
  const isGone = openPages.pipe(filter(() => !isPageOpen('/sos_speak')));
  await quietly(() => firstValueFrom(isGone), 1_000);
}

export function endOwnSos(): void {
  getIt.get(SocketBloc).userSosEnd();
}
