/*
 * Asks how pictures are to be sent: how long they last, and whether they may be captured or saved.
 * The answers gather in one `PhotoSendOptions` state that starts as `unprotected`, and they leave
 * through `onSend` only when the button is pressed. `may` decides which controls are drawn, and
 * `isAlone` whether the choice of a lifetime is offered or only a note about it.
 */
import { useState } from 'react';
import Info from '~icons/material-symbols/info-outline-rounded';
import Send from '~icons/material-symbols/send-rounded';
import TimerOff from '~icons/material-symbols/timer-off-outline-rounded';
import { Button } from '../../../ui/controls/Button.tsx';
import { TinySwitchTile } from '../../../ui/settingsKit/TinySwitchTile.tsx';
import { SheetFrame } from '../../SheetFrame.tsx';
import { type PhotoSendOptions, unprotected } from '../PhotoSendOptions.ts';
import styles from './PhotoSendOptionsSheet.module.css';

interface PhotoSendOptionsSheetProps {
  /**
   * How many pictures, without videos. It sets the wording only, while `isAlone` decides about
   * timers and one look.
   */
  pictures: number;
  /** One picture and no video beside it: nothing in an album can be timed or for one look. */
  isAlone: boolean;
  /** `guard`: refusing screenshots and saving. */
  may: { time: boolean; oneLook: boolean; guard: boolean };
  /**
   * Called with the whole set of options, including those whose controls were not shown.
   */
  onSend: (options: PhotoSendOptions) => void;
}

/**
 * Each entry sets both `ttlSeconds` and `viewOnce`. So choosing one clears the other, and a timer
 * is never combined with one look.
 */
const stays = { label: 'Permanent', ttlSeconds: 0, viewOnce: false, testId: 'picture-stays' };
const oneLook = { label: 'One look', ttlSeconds: 0, viewOnce: true, testId: 'picture-one-look' };
/**
 * The keys are the labels on the buttons, and the values are seconds. They keep the order written
 * here because no key is a bare whole number; JavaScript would put such keys first.
 */
const timers = Object.entries({ '10s': 10, '30s': 30, '1 min': 60, '5 min': 300 }).map(
  ([label, ttlSeconds]) => ({ label, ttlSeconds, viewOnce: false, testId: undefined }),
);

export function PhotoSendOptionsSheet({ pictures, isAlone, may, onSend }: PhotoSendOptionsSheetProps) {
  const [options, setOptions] = useState(unprotected);
  // Lays the changed fields over the present ones, so a new lifetime leaves the two switches as
  // they were.
  const change = (changed: Partial<PhotoSendOptions>) => setOptions({ ...options, ...changed });
  // Either right is enough for the part about lifetimes. `lives` then leaves out what the other
  // right would have allowed.
  const mayGo = may.time || may.oneLook;
  const title = pictures === 1 ? 'Send picture' : `Send ${pictures} pictures`;
  const which = pictures === 1 ? 'this picture' : 'these pictures';
  // `stays` comes first and needs no right, so that a timer or one look can be taken back. With
  // `time` alone there are five buttons: Permanent and the four timers.
  const lives = [stays, ...(may.oneLook ? [oneLook] : []), ...(may.time ? timers : [])];

  // A button is pressed when both of its fields match the state. Permanent and One look share 0
  // seconds and differ only in `viewOnce`; 30 seconds matches `30s` alone. One look hides the
  // switch for saving but does not change `allowSave`.
  return (
    <SheetFrame title={title} subtitle={whatCanBeSaid(pictures, mayGo && isAlone, may.guard)}>
      <div className={styles.options}>
        {mayGo && !isAlone && (
          <p className={styles.note}>
            <TimerOff aria-hidden="true" />A picture that goes is sent one at a time. Send one on its own to
            give it a timer or one look.
          </p>
        )}
        {mayGo && isAlone && (
          <fieldset className={styles.lives}>
            <legend>WHEN IT GOES</legend>
            {lives.map(({ label, ttlSeconds, viewOnce, testId }) => (
              <button
                key={label}
                type="button"
                data-testid={testId}
                aria-pressed={ttlSeconds === options.ttlSeconds && viewOnce === options.viewOnce}
                onClick={() => change({ ttlSeconds, viewOnce })}
              >
                {label}
              </button>
            ))}
          </fieldset>
        )}
        {options.viewOnce && (
          <p className={styles.note} role="status">
            <Info aria-hidden="true" />
            They may open it once, on one device. After that it is gone for them and cannot be opened again.
          </p>
        )}
        {may.guard && (
          <>
            <TinySwitchTile
              title="Allow screenshots"
              subtitle={
                options.allowScreenshot
                  ? `Others can screenshot ${which}`
                  : 'Screenshots are blocked for everyone'
              }
              value={options.allowScreenshot}
              onChange={(allowScreenshot) => change({ allowScreenshot })}
            />
            {!options.viewOnce && (
              <TinySwitchTile
                title="Allow saving"
                subtitle={
                  options.allowSave ? `Others can save ${which}` : 'Saving is turned off for everyone'
                }
                value={options.allowSave}
                onChange={(allowSave) => change({ allowSave })}
              />
            )}
          </>
        )}
        <Button wide icon={<Send />} onClick={() => onSend(options)}>
          {options.viewOnce ? 'Send for one look' : options.ttlSeconds > 0 ? 'Send timed picture' : title}
        </Button>
      </div>
    </SheetFrame>
  );
}

/**
 * `whenItGoes` has to be true only if the lifetimes are really offered, which is why the caller
 * joins `mayGo` with `isAlone`. Three pictures with the `guard` right give "Say who may capture
 * them and who may save them."
 */
function whatCanBeSaid(pictures: number, whenItGoes: boolean, whoMay: boolean): string {
  const it = pictures === 1 ? 'it' : 'them';
  if (whenItGoes) return whoMay ? 'Say when it goes and who may capture it.' : 'Say when it goes.';
  return whoMay ? `Say who may capture ${it} and who may save ${it}.` : `Say something about ${it}.`;
}
