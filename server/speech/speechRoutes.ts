/*
 * Sends ready-made recordings for messages, notices and samples. Each speech route looks up its
 * item and gives `serve` either a recording's name or something falsy, and `serve` turns that into
 * audio or a refusal.
 */
import type { FastifyInstance, FastifyReply } from 'fastify';
import { whoAsks } from '../account/sessions.ts';
import { chatterOf } from '../chat/Chatter.ts';
import { branchOf, panelCodeOn } from '../organisation/branches.ts';
import type { PracticeServer } from '../PracticeServer.ts';
import { Refusal } from '../Refusal.ts';
import { type RecordingName, recording } from './recordings.ts';

type ById = { Params: { id: string } };

export function speechRoutes(api: FastifyInstance, server: PracticeServer): void {
  const { organisation } = server;

  // The switch is tested before the name, so a server without speech answers `speech_unavailable`
  // even where nothing is offered.
  function serve(reply: FastifyReply, name: RecordingName | false | undefined) {
    if (!organisation.speech.isOn) throw new Refusal('speech_unavailable');
    if (!name) throw new Refusal('speech_not_offered');
    return reply.headers({ 'content-type': 'audio/mp4', 'cache-control': 'no-store' }).send(recording(name));
  }

  api.get<ById>('/messages/conversation/:id/speech', (request, reply) => {
    const { message } = chatterOf(server, request).find(Number(request.params.id));
    // The chain ends in the name only if the message offers speech and is not deleted.
    return serve(reply, message.speech?.server_speech && !message.deleted && 'conversation');
  });

  api.get<ById>('/messages/news/:id/speech', (request, reply) => {
    whoAsks(organisation, request);
    const notices = organisation.notices[branchOf(organisation, panelCodeOn(request)).panelCode];
    // A branch without notices leads to `speech_not_offered`, as an unknown notice does.
    const notice = notices?.find(({ unique_id }) => unique_id === `notice-${request.params.id}`);
    return serve(reply, notice?.server_speech && 'news');
  });

  api.get('/speech/samples', (request) => {
    whoAsks(organisation, request);
    return { samples: organisation.speech.samples };
  });

  api.get<ById>('/speech/samples/:id', (request, reply) => {
    whoAsks(organisation, request);
    const sample = organisation.speech.samples.find(({ language }) => language === request.params.id);
    // The language serves as the sample's id and as the recording's name.
    return serve(reply, sample?.available && sample.language);
  });
}
