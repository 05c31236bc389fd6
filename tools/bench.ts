import { PracticeServer } from '../server/PracticeServer.ts';
import { lineOf } from './bench/Measurement.ts';
import { measureColdStarts } from './bench/measureColdStarts.ts';
import { measureTalking } from './bench/measureTalking.ts';
import { appFolder, buildApp } from './buildApp.ts';
import { headlessChromium } from './chromium.ts';

await buildApp();
const server = await PracticeServer.start({ port: 0, appFolder });
try {
  const options = await headlessChromium(server.identity.certificateKeyHash);
  for (const one of await measureColdStarts(server.origin, options)) console.log(lineOf(one));
  for (const one of await measureTalking(server, options)) console.log(lineOf(one));
} finally {
  await server.stop();
}
