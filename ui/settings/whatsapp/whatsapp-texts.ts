/*
 * Turns the WhatsApp status, limits and sign-in state into the sentences and tones for the
 * settings. The results follow from the arguments, except that checkedAtText also reads the clock.
 * Where several conditions hold at once, the order of the tests decides which one is told.
 */
import type { WhatsAppStatus, WhatsAppView } from '../../../api/routes/whatsapp.ts';
import type { WebsiteAccountsView } from '../../../api/views.ts';
import { clockTime } from '../../kit/words/times.ts';

export const WEB_IS_OFF = 'A parent turned the web off on this device, so WhatsApp is off too.';

const STATES = {
  signed_in: { tone: 'green', text: 'Signed in. WhatsApp Web is ready.' },
  not_signed_in: {
    tone: 'orange',
    text: 'Not signed in yet. Press Open sign-in window, then scan the code with your phone.',
  },
  loading: { tone: 'orange', text: 'WhatsApp Web is still loading. Try again in a moment.' },
  unsupported: { tone: 'red', text: "WhatsApp Web says this browser isn't supported." },
  unavailable: { tone: 'red', text: "Couldn't reach WhatsApp Web." },
  unknown: { tone: 'muted', text: 'Not checked yet.' },
};

/**
 * A detail replaces the standard text for two states only and is dropped for the others. With
 * signed_in, the detail " Slow " gives "Slow" in orange; one of spaces alone trims to an empty
 * string, and the green line stays.
 */
export function stateLine({ state, detail }: WhatsAppStatus): { tone: string; text: string } {
  const text = detail?.trim();
  if (text && state === 'signed_in') return { tone: 'orange', text };
  if (text && state === 'unavailable') return { tone: 'red', text };
  return STATES[state];
}

export function checkedAtText(time: string): string {
  // Whole minutes, rounded down: 119 seconds give 1 and read "a minute ago", 59 minutes and 59
  // seconds still give 59, and from 60 on the clock time is shown. A time ahead of this clock
  // comes out negative and reads "just now".
  const minutes = Math.floor((Date.now() - Date.parse(time)) / 60_000);
  if (minutes < 1) return 'Checked just now';
  if (minutes < 60) return `Checked ${minutes === 1 ? 'a minute' : `${minutes} minutes`} ago`;
  return `Checked at ${clockTime(time)}`;
}

export const warningText = (name: string): string =>
  "WhatsApp doesn't offer this officially and doesn't allow automation, so using it can get your number restricted. " +
  `${name} looks at your chat list, opens a chat only when it has to read it (which tells the sender you've seen ` +
  "their messages), sends what you ask it to, to the chat you name (a chat you didn't name waits for your OK), one " +
  'message at a time, and never more than a few an hour.';

export function footerText({ perHour, perDay, minGapSeconds }: WhatsAppView['limits'], name: string): string {
  // The clause brings its own comma, so the sentence holds with or without it: 30 gives ", at
  // least 30 seconds apart", 0 gives nothing.
  const apart = minGapSeconds > 0 ? `, at least ${minGapSeconds} seconds apart` : '';
  return `Never more than ${perHour} messages an hour or ${perDay} a day${apart}. WhatsApp can change how its page works at any time, and then this stops until ${name} is updated.`;
}

/** What stands between the owner and switching it on. */
export function offText({ allowed, available }: WhatsAppView, isTicked: boolean, name: string): string {
  // With the web off and no browser installed, only the first is told.
  if (!allowed) return WEB_IS_OFF;
  if (!available) return `Needs ${name}'s browser, which isn't installed. See Browser, above.`;
  return isTicked ? "Turn it on when you're ready." : 'It stays off until you tick the box above.';
}

export function signInProblem(browser?: WebsiteAccountsView['browser']): string | null {
  // A view that hasn't loaded counts as no problem, so it doesn't block the button.
  if (!browser || browser.canOpenWindow) return null;
  if (!browser.available) return "There's no browser on this computer to open a window with.";
  // A reason of spaces alone trims to an empty string; || then takes the general sentence, where
  // ?? would keep the empty one.
  return browser.reason?.trim() || "A window can't be opened here.";
}

/** `site` is that of the sign-in window that is open. */
export function signInText(site: string | undefined, wasClosed: boolean): string {
  // An exact match: any other site gets the sentence about finishing there first.
  if (site === 'whatsapp.com') {
    return 'On your phone, open WhatsApp, then Settings → Linked devices → Link a device, and scan the code in the window on this computer. When your chats show, close the window or press Done.';
  }
  if (site) return `A sign-in window for ${site} is open. Finish there first, or press Done.`;
  return wasClosed
    ? "The window is closed. It's looking at WhatsApp now: the status below updates in a few seconds. Press Check if it doesn't."
    : 'Opens a window with WhatsApp Web, where you scan a code with your phone once.';
}
