import { beforeEach, expect, it, vi } from 'vitest';
import { AccountInTest, answerWith } from '../account/AccountInTest.fixture.ts';
import type { FakeAnswer } from '../network/answering.fixture.ts';
import { Connectivity } from '../network/Connectivity.ts';
import { CustomerReportService } from './CustomerReportService.ts';

let account: AccountInTest;
let service: CustomerReportService;

beforeEach(async () => {
  vi.spyOn(Connectivity, 'current').mockReturnValue('wifi');
  account = await AccountInTest.start();
  service = new CustomerReportService(account.visit);
});

it.each<[string, FakeAnswer, string]>([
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
  ['gets no answer', { fails: 'ERR_NETWORK' }, 'unanswered'],
  ['finds the server in trouble', { status: 503, data: {} }, 'unanswered'],
  ['is refused', { status: 403, data: {} }, 'failed'],
])('a report about a person that %s', async (_how, answer, outcome) => {
  account.answer = () => answer;
  expect(await service.reportUser('He left the post.', 'threats', 3)).toBe(outcome);
});

it('finds a report that was taken while its answer got lost, and sends none twice', async () => {
  const report = { kind: 'app', title: 'Crash', body: 'On the map' } as const;
  const taken: object[] = [{ ...report, reference: 'R-1' }];
  let [arrives, canList] = [false, true];
  account.answer = (path) => {
    if (path === '/reports/mine') return canList ? answerWith({ reports: taken }) : { fails: 'ERR_NETWORK' };
    if (arrives) taken.unshift({ ...report, reference: `R-${taken.length + 1}` });
    return { fails: 'ERR_NETWORK' };
  };
  service.begin();
  expect(await service.submit(report)).toBe('failed');
  [arrives, canList] = [true, false];
  // Nor as long as nobody can tell whether it is there.
  expect(await service.submit(report)).toBe('unanswered');
  expect(await service.submit(report)).toBe('unanswered');
  canList = true;
  expect(await service.submit(report)).toEqual({ reference: 'R-2' });
  expect(taken).toHaveLength(2);
  expect(await new CustomerReportService(account.visit).submit({ ...report, title: 'Again' })).toBe('failed');
});

it('says of a report that nobody can look up only that no answer came, and sends it again', async () => {
  const report = { kind: 'app', title: 'Crash', body: 'On the map' } as const;
  let answer: FakeAnswer = { fails: 'ERR_NETWORK' };
  account.answer = (path) => (path === '/reports/mine' ? { status: 403 } : answer);
  expect(await service.submit(report)).toBe('unanswered');
  answer = answerWith({ reference: 'R-1' });
  expect(await service.submit(report)).toEqual({ reference: 'R-1' });
});
