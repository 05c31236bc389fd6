import { BehaviorSubject } from 'rxjs';
import { AppUpdateAnswer } from './AppUpdateAnswer.ts';

/** The latest answer about this version, for every page that offers the newer one. */
export const AnUpdateOnOffer = {
  latest: new BehaviorSubject(AppUpdateAnswer.empty),

  heard(answer: AppUpdateAnswer): AppUpdateAnswer {
    AnUpdateOnOffer.latest.next(answer);
    return answer;
  },

  get worthOffering(): boolean {
    const { gate, fields } = AnUpdateOnOffer.latest.value;
    return gate === 'offerUpdate' && fields.downloads.length > 0;
  },
};
