import { t } from '../../ui/texts/PttLocalizations.ts';
import { AppNotifications } from '../../ui/toasts/AppNotifications.ts';
import type { Capability } from './AppPermissions.ts';

/** Tells the person in one sentence which of their rights a manager has changed, in place of what was told last. */
export function announceNewRights(
  changed: readonly Capability[],
  turnedOff: readonly Capability[],
  seeWhatChanged: (() => void) | undefined,
  wasSeen: () => void,
): void {
  const turnedOn = changed.filter((key) => !turnedOff.includes(key));
  const dedupeKey = 'permissions-changed';
  // Else this change would be counted as a repeat of the last one, under that one's words.
  AppNotifications.instance.takeBack(dedupeKey);
  if (changed.length === 0) return;
  AppNotifications.instance.show(sentence(turnedOn.map(nameOf), turnedOff.map(nameOf)), {
    type: turnedOff.length > 0 ? 'warning' : 'info',
    dedupeKey,
    news: { isKnown: () => false, wasSeen },
    ...(seeWhatChanged && { actionLabel: t('capability.changed.see'), onAction: seeWhatChanged }),
  });
}

/** Every right has a name but this one, which no manager is shown. */
function nameOf(capability: Capability): string {
  return capability === 'silence_system_messages' ? capability : t(`capability.${capability}.title`);
}

function sentence(on: readonly string[], off: readonly string[]): string {
  if (on.length > 0 && off.length > 0)
    return t('capability.changed.both', { on: inShort(on), off: inShort(off) });
  const names = inShort(on.length > 0 ? on : off);
  if (on.length > 0)
    return t(on.length > 1 ? 'capability.changed.manyOn' : 'capability.changed.oneOn', { names });
  return t(off.length > 1 ? 'capability.changed.manyOff' : 'capability.changed.oneOff', { names });
}

function inShort([first = '', ...others]: readonly string[]): string {
  return others.length > 0 ? t('capability.changed.andMore', { first, count: others.length }) : first;
}
