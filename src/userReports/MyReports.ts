import { BehaviorSubject } from 'rxjs';
import { askTheServer } from '../account/requests/askTheServer.ts';
import { readObject } from '../host/readers.ts';
import { bodyOfSuccess } from '../network/ServerAnswer.ts';
import { type MyReport, myReportFrom } from './MyReport.ts';

export interface MyReportsState {
  /** Null until a list has come. */
  readonly reports: readonly MyReport[] | null;
  readonly loading: boolean;
  /** The last load failed: the list is the one from before. */
  readonly stale: boolean;
}

/** The person's own reports, for as long as they are looked at. */
export class MyReports {
  readonly state = new BehaviorSubject<MyReportsState>({ reports: null, loading: true, stale: false });
  private loads = 0;

  static parse(body: unknown): MyReport[] | null {
    const listed = readObject(readObject(body)?.data)?.reports;
    if (!Array.isArray(listed)) return null;
    return listed
      .map(readObject)
      .filter((one) => one !== null)
      .map(myReportFrom);
  }

  async load(): Promise<void> {
    const turn = ++this.loads;
    this.state.next({ ...this.state.value, loading: true, stale: false });
    const answer = await askTheServer('/reports/mine', { method: 'GET' });
    if (turn !== this.loads) return;
    const fresh = MyReports.parse(bodyOfSuccess(answer));
    this.state.next({ reports: fresh ?? this.state.value.reports, loading: false, stale: !fresh });
  }
}
