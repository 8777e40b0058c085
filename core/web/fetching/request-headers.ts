// What a site is told of who asks.

/** What a page sees of a vorl that reads it for its owner: an ordinary browser. */
export const BROWSER_HEADERS = {
  'user-agent':
    'Mozilla/5.0 (X11; Linux x86_64) AppleWebKit/537.36 (KHTML, like Gecko) Chrome/150.0.0.0 Safari/537.36',
  accept: 'text/html,application/xhtml+xml,application/xml;q=0.9,*/*;q=0.8',
  'accept-language': 'en-US,en;q=0.8',
};

/** For what is no page, Kelvo says its own name. */
export const VORL_HEADERS = { 'user-agent': 'Mozilla/5.0 (compatible; Kelvo)', accept: '*/*' };
