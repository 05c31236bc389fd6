import type { Server } from 'node:https';
import type { FastifyInstance, FastifyRequest } from 'fastify';

/** The largest video with its small copy. What may be sent is for each route to say. */
const bodyLimit = 300 * 1_048_576;

/** Files come as forms, which are read into an object like any other body. */
export function readForms(app: FastifyInstance<Server>): void {
  app.addContentTypeParser(
    'multipart/form-data',
    { parseAs: 'buffer', bodyLimit },
    async ({ headers }: FastifyRequest, bytes: Buffer) => {
      const type = headers['content-type'] ?? '';
      const form = await new Response(new Uint8Array(bytes), {
        headers: { 'content-type': type },
      }).formData();
      const isAnId = (name: string) => ['recipient_user_id', 'group_id', 'message_id'].includes(name);
      return Object.fromEntries(
        [...form].map(([name, value]) => [name, isAnId(name) ? Number(value) : value]),
      );
    },
  );
}
