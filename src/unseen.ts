// The page without screens, which the Android host runs while the app is away or closed.

import { runUnseen } from './alerts/unseen/runUnseen.ts';
import { LogRedaction } from './host/LogRedaction.ts';

LogRedaction.installOnDebugPrint();
void runUnseen();
