import { appTask } from './appTask.ts';
import { audio } from './audio.ts';
import { callService } from './callService.ts';
import { compass } from './compass.ts';
import { device } from './device.ts';
import { files } from './files.ts';
import { HostWire } from './HostWire.ts';
import { headset } from './headset.ts';
import { inFront } from './inFront.ts';
import { keyguard } from './keyguard.ts';
import { keys } from './keys.ts';
import { links } from './links.ts';
import { liveDebug } from './liveDebug.ts';
import { noticeWords } from './noticeWords.ts';
import { notifications } from './notifications.ts';
import { permissions } from './permissions.ts';
import { phoneFacts } from './phoneFacts.ts';
import { phoneFiles } from './phoneFiles.ts';
import { photoLibrary } from './photoLibrary.ts';
import { push } from './push.ts';
import { reachability } from './reachability.ts';
import { ringer } from './ringer.ts';
import { screen } from './screen.ts';
import { shareSheet } from './shareSheet.ts';
import { speech } from './speech.ts';
import { talkService } from './talkService.ts';
import { unseen } from './unseen.ts';
import { videoEncoder } from './videoEncoder.ts';
import { voiceService } from './voiceService.ts';

export const hostsUserAgent =
  'Mozilla/5.0 (Linux; Android 14; wv) AppleWebKit/537.36 (KHTML, like Gecko) Version/4.0 Chrome/140.0.0.0 Mobile Safari/537.36 CorvaneHost/1';

/** So long after somebody has looked at the app or pressed something of it, its services may still begin. */
const mayBeginFor = 5_000;

/**
 * The Android host, for tests. Each part answers its channels and gives its state, which a test may read and set, with
 * what a person can do to the phone. A new channel is a file beside this one and a line here.
 */
export class PracticeHost extends HostWire {
  readonly appTask = appTask(this);
  readonly audio = audio(this);
  readonly callService = callService(this, () => this.mayBeginAService());
  readonly compass = compass(this);
  readonly device = device(this);
  readonly files = files(this);
  readonly inFront = inFront(this);
  readonly keyguard = keyguard(this, this.inFront.turn);
  readonly links = links(this);
  readonly liveDebug = liveDebug(this, phoneFacts(this));
  readonly permissions = permissions(this);
  readonly phoneFiles = phoneFiles(this);
  readonly photoLibrary = photoLibrary(this, this.phoneFiles);
  readonly videoEncoder = videoEncoder(this, this.phoneFiles);
  readonly ringer = ringer(this);
  readonly noticeWords = noticeWords(this);
  readonly unseen = unseen(this);
  readonly notifications = notifications(
    this,
    () => this.permissions.status.notifications === 'granted',
    () => this.keyguard.show(),
    (press) => this.unseen.run({ kind: 'press', ...press }),
  );
  readonly push = push(this, (data) => this.unseen.run({ kind: 'push', data }));
  readonly reachability = reachability(this);
  readonly screen = screen(this);
  readonly shareSheet = shareSheet(this, this.files.at);
  readonly speech = speech(this);
  readonly voiceService = voiceService(this);
  readonly talkService = talkService(this, this.liveDebug, () => this.mayBeginAService());
  readonly keys = keys(this, this.talkService, () => this.inFront.isInFront);
  readonly headset = headset(this.talkService.hear);

  /** In a pocket, a phone lets no service begin that would keep the app awake, unless one does already. */
  private mayBeginAService(): boolean {
    const isAwake = this.callService.notice !== null || this.talkService.isRunning;
    return isAwake || Date.now() - this.lastAttended < mayBeginFor;
  }
}
