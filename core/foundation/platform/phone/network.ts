import type * as computer from '../computer/network.ts';

/** A web view can't reach other sites by itself: pages come through the app, as the runtime's `deviceFetch`. */
export const checkedFetch: typeof computer.checkedFetch = () => async () => {
  throw new Error("Fetching web pages isn't available on the phone.");
};

export const leadsToKelvo: typeof computer.leadsToKelvo = () => false;

export const isAtHome: typeof computer.isAtHome = () => false;

export const addressesOf: typeof computer.addressesOf = async () => [];
