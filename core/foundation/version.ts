/** What the API, apps and a guardian are told. The phone's app has a number of its own, in `phone/app-settings.ts`. */
export const VERSION = '0.1.0';
