import { BehaviorSubject } from 'rxjs';

/** The app's language. This build speaks English, whatever the device is set to. */
export const appLanguageController = new BehaviorSubject<string>('en');
