/**
 * Test ok first: a failure has a reason and no address.
 */
export type SignInTarget =
  { ok: true; url: string; host: string; site: string; signedIn: boolean } | { ok: false; reason: string };
