// Where the page runs: a browser, a phone, or a window of a desktop app.

/** Ask it at use: the phone marks the page while it starts. */
export const isPhone = (): boolean => document.documentElement.hasAttribute('data-phone');

/** A desktop app marks its windows so. */
export const isDesktopApp = (): boolean => document.documentElement.hasAttribute('data-desktop');

/** One pane instead of two. */
export const isNarrowLayout = (): boolean => window.matchMedia('(max-width: 760px)').matches;

/** A mouse, so there is a keyboard too: the focus may go to a field without one rising on the screen. */
export const hasFinePointer = (): boolean => window.matchMedia('(pointer: fine)').matches;

declare global {
  interface Window {
    /** Only inside the phone's app. */
    kelvoPhone?: { notifications: PhoneNotifications };
  }
}

export type NotificationPermissionState = 'granted' | 'denied' | 'prompt';

export interface PhoneNotifications {
  state(): Promise<NotificationPermissionState>;
  /** Asks the owner. */
  allow(): Promise<NotificationPermissionState>;
}
