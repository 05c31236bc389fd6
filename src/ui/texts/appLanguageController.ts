import { BehaviorSubject } from 'rxjs';

/** The languages the app is meant for. The first one stands in for every other. */
export const supportedLocales = ['en', 'fa'] as const;

/** The app's language. This build speaks English, whatever the device is set to. */
export const appLanguageController = new BehaviorSubject<string>('en');
