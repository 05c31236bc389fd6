import axios from 'axios';
import { appVersion } from '../../host/appVersion.ts';
import { ClientPlatform } from '../../host/ThisAppsPlatformDescriptor.ts';
import { buildSettings } from '../../network/buildSettings.ts';
import type { SharedPrefsStorageService } from '../../storage/SharedPrefsStorageService.ts';
import { AppUpdateAnswer } from './AppUpdateAnswer.ts';
import { InstalledSigner } from './InstalledSigner.ts';

const lastAnswer = 'app_update_last_answer';
const lastAnswerAt = 'app_update_last_answer_at';

// Six seconds to connect and six to answer.
const timeout = 12_000;

/** Asks the maker's host whether this build may open and whether a newer one is there. */
export class AppUpdateCheck {
  private readonly prefs: SharedPrefsStorageService;

  constructor(prefs: SharedPrefsStorageService) {
    this.prefs = prefs;
  }

  /** Never fails: without an answer the last one counts, and without that one the app opens. */
  async ask({ fresh = false } = {}): Promise<AppUpdateAnswer> {
    const { version, build, platform } = AppUpdateCheck.whatWeAre();
    const signer = await InstalledSigner.read();
    try {
      const { data } = await axios.get(`https://${buildSettings.makerHost}/api/v1/app/update`, {
        timeout,
        // The page of a hotel's network is no answer, and must not take the place of the last one.
        responseType: 'json',
        transitional: { silentJSONParsing: false },
        headers: { Accept: 'application/json' },
        params: {
          platform,
          version,
          build,
          ...(signer.reported && { signer: signer.reported }),
          ...(fresh && { asked: Date.now() }),
        },
      });
      const heard = AppUpdateAnswer.fromServer(data);
      const isOutOfReach = heard.fields.must && signer.kind === 'notAndroid' && (await isTheNewestPage());
      const answer = isOutOfReach ? new AppUpdateAnswer({ ...heard.fields, must: false }) : heard;
      await this.remember(answer);
      return answer.forThisInstall(signer);
    } catch {
      return AppUpdateAnswer.fromRemembered(this.prefs.getStringValue(lastAnswer))
        .reconsideredFor(version, build)
        .forThisInstall(signer);
    }
  }

  static whatWeAre(): { version: string; build: number; platform: string } {
    const [version = '', build = ''] = appVersion.split('+');
    return { version, build: Number(build) || 0, platform: ClientPlatform.customerPlatform };
  }

  private async remember(answer: AppUpdateAnswer): Promise<void> {
    try {
      await this.prefs.setStringValue(lastAnswer, answer.remembered);
      await this.prefs.setStringValue(lastAnswerAt, new Date().toISOString());
    } catch {
      // The answer counts also when it cannot be kept.
    }
  }
}

/** Whether a reload is known to bring this version again: the script's name changes with each. */
async function isTheNewestPage(): Promise<boolean> {
  try {
    const script = document.querySelector('script[type="module"]')?.getAttribute('src');
    const page = await fetch('/', { cache: 'no-store', signal: AbortSignal.timeout(timeout) });
    return Boolean(script) && (await page.text()).includes(`${script}`);
  } catch {
    return false;
  }
}
