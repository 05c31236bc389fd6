import '@fontsource-variable/roboto';
import './ui/theme/theme.css';
import './host/channels/inFront.ts';
import { createRoot } from 'react-dom/client';
import { AppStartup } from './app/AppStartup.tsx';
import { enterGuardedZone, handleCaught } from './app/guardedZone.ts';
import { Startup } from './app/Startup.ts';
import { startupHooks } from './app/startupHooks.ts';
import { inAndroidHost } from './host/inAndroidHost.ts';
import { LivingWindow } from './host/LivingWindow.ts';
import { LogRedaction } from './host/LogRedaction.ts';
import { BuildErrorBoundary } from './ui/elements/BuildErrorBoundary.tsx';
import { keepTranslatedTexts } from './ui/keepTranslatedTexts.ts';
import { slowTaps } from './ui/slowTaps.ts';
import { VoiceTrace } from './voice/VoiceTrace.ts';

LogRedaction.installOnDebugPrint();
enterGuardedZone(window);
slowTaps(window);
keepTranslatedTexts(document);
VoiceTrace.event('app.started', { platform: inAndroidHost ? 'device' : 'browser' });

const startup = new Startup(startupHooks);
const root = document.getElementById('root');
if (root) {
  createRoot(root, { onCaughtError: handleCaught }).render(
    <BuildErrorBoundary>
      <AppStartup startup={startup} />
    </BuildErrorBoundary>,
  );
}
// Whatever goes wrong there, the start-up is what tells the person.
void LivingWindow.instance.open().finally(() => startup.run());
