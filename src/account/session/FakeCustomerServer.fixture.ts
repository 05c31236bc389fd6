/*
 * Puts an in-memory server under axios by replacing its default adapter, so tests can sign in and
 * renew without a network. Each request is reduced to a SeenRequest, recorded, offered to
 * `instead`, and answered by the built-in rules only when that gives undefined. Sign-ins and
 * renewals both end in `letIn`, which draws from one counter and fills the map of unused refresh
 * tokens. A new instance takes over the adapter and counts from the start again.
 */
import axios, { type InternalAxiosRequestConfig } from 'axios';
import { readObject, readText } from '../../host/readers.ts';
import { answering, type FakeAnswer } from '../../network/answering.fixture.ts';
import { serverConfig } from '../contract/serverConfig.fixture.ts';
import { panelCodeHeader } from '../requests/NamesTheBranch.ts';

export interface SeenRequest {
  host: string;
  /** Without the API's own address. */
  path: string;
  body: Record<string, unknown>;
  token: string | null;
  branch: string | null;
}

type Answer = (request: SeenRequest) => FakeAnswer | undefined | Promise<FakeAnswer | undefined>;

/**
 * For tests: a customer's server behind every client that is made from now on. It gives out sessions, and takes each
 * refresh token once.
 */
export class FakeCustomerServer {
  /**
   * In order of arrival, including requests that `instead` answers.
   */
  readonly seen: SeenRequest[] = [];
  /** Answers in place of the server; undefined leaves it to the server. */
  instead: Answer = () => undefined;
  /**
   * Milliseconds, read at each sign-in or renewal: a change leaves sessions already given out as
   * they are.
   */
  sessionsLastFor = 3_600_000;
  /**
   * One counter for everybody: after `cvses_ada_1`, ben gets `cvses_ben_2`.
   */
  private sessions = 0;
  private readonly refreshTokens = new Map<string, string>();

  constructor() {
    axios.defaults.adapter = answering(async (request) => {
      const seen = readRequest(request);
      // Recorded before any answer is made, so a request whose answer never comes can still be
      // counted.
      this.seen.push(seen);
      return (await this.instead(seen)) ?? this.answer(seen);
    });
  }

  to(path: string): SeenRequest[] {
    return this.seen.filter((request) => request.path === path);
  }

  /** The answer to a sign-in: what every flow starts from. */
  letIn(person: string, more: Record<string, unknown> = {}): FakeAnswer {
    const number = ++this.sessions;
    this.refreshTokens.set(`cvref_${person}_${number}`, person);
    const session = {
      access_token: `cvses_${person}_${number}`,
      refresh_token: `cvref_${person}_${number}`,
      expires_at: new Date(Date.now() + this.sessionsLastFor).toISOString(),
    };
    const user = { user_id: person, display_name: person.toUpperCase() };
    // `more` comes last and may replace the session or the user.
    return { data: { ok: true, data: { approval: { status: 'approved' }, session, user, ...more } } };
  }

  private answer({ path, body }: SeenRequest): FakeAnswer {
    const credentials = readObject(body.credentials);
    if (path === '/auth/login' || path === '/auth/activate') {
      const isRight = credentials?.secret === 'right';
      return isRight
        ? this.letIn(String(credentials?.login_identifier))
        : refusal(401, 'invalid_credentials');
    }
    if (path === '/session/refresh') {
      const token = String(body.refresh_token);
      const person = this.refreshTokens.get(token);
      // Gone before the answer is made: sending `cvref_ada_1` twice gives session 2 the first time
      // and a 401 the second.
      this.refreshTokens.delete(token);
      return person ? this.letIn(person) : refusal(401, 'customer_auth_invalid_token');
    }
    // Other paths, such as a password change or a sign-out, simply succeed.
    return path === '/config' ? { data: { ok: true, data: config } } : { data: { ok: true } };
  }
}

export const refusal = (status: number, code: string, more = {}): FakeAnswer => ({
  status,
  data: { ok: false, error: { code, ...more } },
});

const config = serverConfig({ feature_flags: { sos: true } }, { sample_interval_seconds: 30 });

function readRequest(request: InternalAxiosRequestConfig): SeenRequest {
  const { host, pathname } = new URL(axios.getUri(request));
  const headers = request.headers.toJSON();
  return {
    host,
    path: pathname.replace('/api/customer/v1', ''),
    body: readObject(JSON.parse(readText(request.data) ?? '{}')) ?? {},
    token: readText(headers.Authorization)?.replace('Bearer ', '') ?? null,
    branch: readText(headers[panelCodeHeader]),
  };
}
