import { BehaviorSubject } from 'rxjs';
import { inAndroidHost } from '../../host/inAndroidHost.ts';
import { prefs } from '../../storage/SharedPrefsStorageService.ts';
import { AppUpdateAnswer } from './AppUpdateAnswer.ts';
import { AppUpdateCheck } from './AppUpdateCheck.ts';

/** The latest answer about this version, for every page that offers the newer one. */
export const AnUpdateOnOffer = {
  latest: new BehaviorSubject(AppUpdateAnswer.empty),

  /** `fresh` where the person asks. */
  async ask(fresh = false): Promise<AppUpdateAnswer> {
    return AnUpdateOnOffer.heard(await new AppUpdateCheck(prefs()).ask({ fresh }));
  },

  heard(answer: AppUpdateAnswer): AppUpdateAnswer {
    AnUpdateOnOffer.latest.next(answer);
    return answer;
  },

  get worthOffering(): boolean {
    const { gate, fields } = AnUpdateOnOffer.latest.value;
    // A browser gets the newest version by loading the page.
    return gate === 'offerUpdate' && (!inAndroidHost || fields.downloads.length > 0);
  },
};
