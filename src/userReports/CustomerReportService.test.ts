/*
 * Checks what a person is told after reporting, for each way in which the server or the network
 * may answer. A started test account takes the requests: its answer function plays the server, and
 * asked keeps what was sent. The first tests take one answer at a time. The last group plays a
 * server that stores a report and then loses the answer, so that the service has to look for it in
 * the list of the person's own reports.
 */
import { beforeEach, describe, expect, it, vi } from 'vitest';
import { AccountInTest, answerWith, noNetwork } from '../account/AccountInTest.fixture.ts';
import { refusal } from '../account/session/FakeCustomerServer.fixture.ts';
import type { FakeAnswer } from '../network/answering.fixture.ts';
import { Connectivity } from '../network/Connectivity.ts';
import { CustomerReportService, type ReportOutcome } from './CustomerReportService.ts';

let account: AccountInTest;
let service: CustomerReportService;

beforeEach(async () => {
  vi.spyOn(Connectivity, 'current').mockReturnValue('wifi');
  account = await AccountInTest.start();
  service = CustomerReportService.of(account.visit);
});

const comesOnce = { mayHaveArrived: true, comesOnce: true } as const;

// Status 429 has two meanings here. With customer_report_duplicate, or with neither a code nor a
// Retry-After header, the report is known already. With rate_limited, Retry-After or an HTML page,
// nothing was reported, so it must count as failed.
it.each<[string, FakeAnswer, ReportOutcome]>([
  ['was taken', { status: 202, data: { ok: true } }, 'sent'],
  [
    'comes again',
    { status: 429, data: { ok: false, error: { code: 'customer_report_duplicate' } } },
    'alreadyReported',
  ],
  ['comes again, without a code', { status: 429, data: { ok: false } }, 'alreadyReported'],
  ['comes too fast', { status: 429, data: { error: { code: 'rate_limited' } } }, 'failed'],
  ['comes too fast, without a code', { status: 429, data: {}, headers: { 'Retry-After': '30' } }, 'failed'],
  ['meets a gateway', { status: 429, data: '<html>', headers: { 'Content-Type': 'text/html' } }, 'failed'],
  ['gets no answer', { fails: 'ERR_NETWORK' }, comesOnce],
  ['finds the server in trouble', { status: 503, data: {} }, comesOnce],
  ['is refused', { status: 403, data: {} }, 'failed'],
])('a report about a person that %s', async (_how, answer, outcome) => {
  account.answer = () => answer;
  expect(await service.reportUser('He left the post.', 'threats', 3)).toEqual(outcome);
});

it('sends a picture without its place where no JPEG can be made of it, and no report without its picture', async () => {
  const report = { kind: 'app', title: 'Crash', body: '' } as const;
  // A JPEG segment: marker, then a length of 0x000a, which is 10: its own two bytes and the 8
  // letters of the text.
  const notes = '\xff\xe1\0\x0aHUT-47.0';
  // One byte for each letter. A string given to the Blob directly would be written as UTF-8, where
  // \xff takes two bytes. Without the notes, only the 2 bytes of the start marker and the 2 of the
  // end marker remain, hence the size of 4 below.
  const photo = new Blob([Uint8Array.from(`\xff\xd8${notes}\xff\xd9`, (letter) => letter.charCodeAt(0))]);
  expect(await service.submit({ ...report, picture: photo })).toEqual({ reference: '' });
  const { image } = account.asked[0]?.body ?? {};
  expect(image instanceof File && [image.name, image.size, await image.text()]).toEqual([
    'report.jpg',
    4,
    expect.not.stringContaining('HUT'),
  ]);
  // No picture can be made of this, so submit gives up before it posts: the count below stays at
  // the one request from before.
  const heic = new Blob(['\0\0\0\x18ftypheic']);
  expect(await service.submit({ ...report, picture: heic })).toBe('failed');
  expect(account.asked).toHaveLength(1);
});

describe('a written report whose answer was lost', () => {
  const report = { kind: 'app', title: 'Crash', body: 'On the map\nAt the ford' } as const;
  let taken: object[];
  // arrives says whether a posted report is stored, list how the server answers when it is asked
  // for the reports.
  let [arrives, list]: [boolean, 'shown' | 'unreachable' | 'forbidden' | 'without times'] = [true, 'shown'];
  /** The form is opened anew for each. */
  const submit = () => CustomerReportService.of(account.visit).submit(report);

  /** As a form gives it back. */
  function take(sent_at: Date) {
    // The line break changes on the way, so the report is only found again if both sides are
    // compared with the same breaks.
    const body = report.body.replace('\n', '\r\n');
    // The newest comes first, and the number is taken before the report is added: the first is
    // R-1.
    taken.unshift({ ...report, body, sent_at: sent_at.toISOString(), reference: `R-${taken.length + 1}` });
  }

  beforeEach(() => {
    [taken, arrives, list] = [[], true, 'shown'];
    account.answer = (path) => {
      if (path !== '/reports/mine') {
        // The answer is lost in either case. From the outside, a report that was stored looks just
        // like one that was not.
        if (arrives) take(new Date());
        return noNetwork;
      }
      if (list === 'unreachable') return noNetwork;
      if (list === 'forbidden') return refusal(403, 'not_allowed');
      return answerWith({
        reports: list === 'shown' ? taken : taken.map((one) => ({ ...one, sent_at: undefined })),
      });
    };
  });

  it('is found among those that were taken, and not mistaken for an older one in the same words', async () => {
    // An hour old, far beyond the one minute by which a listed report may be older than the first
    // try. So R-1 never passes for the lost one.
    take(new Date(Date.now() - 3_600_000));
    arrives = false;
    expect(await submit()).toBe('failed');
    [arrives, list] = [true, 'unreachable'];
    // Nor does it go again as long as nobody can tell whether it is there.
    for (const _ of ['once', 'again']) expect(await submit()).toEqual(comesOnce);
    // The list now shows that only R-1 is there, so the report is posted again and found as R-2.
    // That settles it: the same words sent once more are a new report, R-3.
    list = 'shown';
    expect(await submit()).toEqual({ reference: 'R-2' });
    expect(taken).toHaveLength(2);
    expect(await submit()).toEqual({ reference: 'R-3' });
  });

  it.each(['forbidden', 'without times'] as const)(
    'is sent again where the list is %s, and no promise is made',
    async (how) => {
      // Without a list or its times nothing can be ruled out. The service then forgets the loss,
      // and the next submit posts at once instead of looking first.
      list = how;
      expect(await submit()).toEqual({ mayHaveArrived: true });
      account.answer = () => answerWith({ reference: 'R-9' });
      expect(await submit()).toEqual({ reference: 'R-9' });
    },
  );
});
