import { Readable } from 'node:stream';
import { createGzip } from 'node:zlib';
import type { FastifyInstance } from 'fastify';

const compressible = /json|javascript|wasm|^text\//;
/** Shorter ones fit into one packet anyway. */
const worthIt = 1400;

/** Answers and the app's files go out compressed, as from any server that is meant for slow lines. */
export function compressAnswers(app: FastifyInstance): void {
  app.addHook('onSend', async ({ headers }, reply, payload) => {
    const isText = typeof payload === 'string';
    if (!compressible.test(String(reply.getHeader('content-type')))) return payload;
    if (!(isText ? payload.length > worthIt : payload instanceof Readable)) return payload;
    if (reply.statusCode === 206 || !/\bgzip\b/.test(headers['accept-encoding'] ?? '')) return payload;
    reply
      .removeHeader('content-length')
      .headers({ 'content-encoding': 'gzip', vary: 'origin, accept-encoding' });
    const source = isText ? Readable.from([payload]) : (payload as Readable);
    return source.pipe(createGzip());
  });
}
