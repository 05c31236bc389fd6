import { Agent } from 'node:https';
import type { IncomingHttpHeaders } from 'node:http';
import { setTimeout as wait } from 'node:timers/promises';
import { fileURLToPath } from 'node:url';
import cors from '@fastify/cors';
import fastify, { type FastifyInstance, type FastifyReply, type FastifyRequest } from 'fastify';
import { LogRedaction } from '../src/host/LogRedaction.ts';
import { appPages } from './appPages.ts';
import { customerRoutes } from './customer.ts';
import { type Disturbance, Disturbances } from './Disturbances.ts';
import { type PracticeIdentity, practiceIdentity } from './identity.ts';
import { makerRoutes, practiceMaker } from './maker.ts';
import { type ManifestChanges, manifestRoutes } from './manifest.ts';
import { olderServiceRoutes } from './olderService.ts';
import { practiceOrganisation } from './organisation.ts';
import { Refusal } from './Refusal.ts';
import type { Organisation } from './records.ts';
import { Signaling } from './voice/Signaling.ts';
import { VoiceWorker } from './voice/VoiceWorker.ts';

export interface PracticeServerOptions {
  /** 0 takes any free one. */
  port?: number;
  /** `corvane.localhost` or a name right below it; every name has an organisation of its own. */
  name?: string;
  /** Where the built app lies. */
  appFolder?: string;
  organisation?: Organisation;
  /** Without it the voice service says that it is out of service. */
  voice?: boolean;
}

export interface SeenRequest {
  method: string;
  path: string;
  query: unknown;
  headers: IncomingHttpHeaders;
  body: unknown;
}

const customerApi = '/api/customer/v1';

/** Stands in for a customer's server and for the maker's host. Its data lives as long as it runs. */
export class PracticeServer {
  readonly name: string;
  readonly identity: PracticeIdentity;
  readonly organisation: Organisation;
  readonly maker = practiceMaker();
  readonly manifest: ManifestChanges = {};
  /** The latest requests to the interfaces, without those for the app's own files. */
  readonly requests: SeenRequest[] = [];
  readonly voice: VoiceWorker;
  /** For clients in Node, which neither know the server's name nor trust its certificate. */
  readonly agent: Agent;
  private readonly disturbances = new Disturbances();
