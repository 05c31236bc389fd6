/*
 * Offers the keys for one hotkey, either as chips or through a sheet that learns a pressed key,
 * and saves both through the same pick. The other hotkey is consulted so that a key it has in
 * force can't be chosen here. The wording comes from the page, so the group itself does not know
 * which hotkey it serves.
 */
import KeyboardIcon from '~icons/material-symbols/keyboard-outline-rounded';
import { inAndroidHost } from '../../host/inAndroidHost.ts';
import { AccessoryButtonMapping } from '../../keys/AccessoryButtonMapping.ts';
import { HardwareKeys } from '../../keys/HardwareKeys.ts';
import { Button } from '../../ui/controls/Button.tsx';
import { Card } from '../../ui/controls/Card.tsx';
import { ChoiceChip } from '../../ui/controls/Choice.tsx';
import { AppNotifications } from '../../ui/toasts/AppNotifications.ts';
import type { HotkeySetting } from './HotkeySetting.ts';
import styles from './keyPages.module.css';
import { LearnAPhoneKeySheet } from './learn/LearnAPhoneKeySheet.tsx';
import { usePhoneKeys } from './usePhoneKeys.ts';

interface KeyGroupProps {
  hotkey: HotkeySetting;
  /** A key has one job only. */
  other: HotkeySetting;
  words: {
    toggle: string;
    otherMark: string;
    caption: string;
    learn: string;
    title: string;
    refusal: string;
  };
}

/** The two ways to choose a key: from a list, or by pressing it. */
export function KeyGroup({ hotkey, other, words }: KeyGroupProps) {
  const offered = usePhoneKeys();
  // Null while the other hotkey is switched off, so its key is then free to choose. If SOS holds
  // 25 but is off, chip 25 can be tapped, and the pick takes 25 away from SOS.
  const taken = other.codeInForce;
  // A chip passes the code alone, the sheet also the scan code and the button's identity. The key
  // is saved even while the hotkey is off, and the notice then explains why pressing it does
  // nothing yet.
  async function pick(code: number, press?: Parameters<HotkeySetting['pick']>[1]) {
    await hotkey.pick(code, press);
    if (!hotkey.isEnabled)
      AppNotifications.instance.info(`The key is saved. It works once "${words.toggle}" is on.`);
  }
  const learn = () =>
    LearnAPhoneKeySheet.open({
      title: words.title,
      // Compares the whole press and not just the code, because keys without a name share code 0
      // and differ only by scan code.
      isTaken: (key) => taken !== null && other.isOn(key),
      refusal: words.refusal,
      // Without the scan code, a learned key with code 0 would be stored as scan 0, which matches
      // every unnamed key.
      onSave: (event) =>
        pick(event.keyCode, {
          scan: event.scanCode,
          press: AccessoryButtonMapping.fromKeyEvent(event),
        }),
    });
  return (
    <Card className={styles.group}>
      <fieldset className={styles.choices}>
        <legend className={styles.title}>{inAndroidHost ? 'Phone Buttons' : 'Keyboard'}</legend>
        <div className={styles.line}>
          <ChoiceChip
            group={words.title}
            label="None"
            isChosen={hotkey.code === null}
            onChoose={() => hotkey.clear()}
          />
          {offered.map((code) => (
            <ChoiceChip
              key={code}
              group={words.title}
              label={HardwareKeys.labelFor(code) + (code === taken ? ` (${words.otherMark})` : '')}
              disabled={code === taken}
              isChosen={code === hotkey.code}
              onChoose={() => pick(code)}
              onChooseAgain={() => hotkey.clear()}
            />
          ))}
        </div>
      </fieldset>
      <p className={styles.quiet}>{words.caption}</p>
      <Button kind="outlined" icon={<KeyboardIcon />} onClick={learn}>
        {words.learn}
      </Button>
    </Card>
  );
}
