/*
 * Reports neither a browser nor a screen on a phone, and rejects when asked to launch one.
 */
import type * as computer from '../computer/browser.ts';

export const findBrowser: typeof computer.findBrowser = () => null;
export const hasScreen: typeof computer.hasScreen = () => false;
export const launchBrowser: typeof computer.launchBrowser = async () => {
  throw new Error("A vorl's browser isn't available on the phone.");
};
