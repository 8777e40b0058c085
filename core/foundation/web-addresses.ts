/** The services of the web that Kelvo asks by itself. */
export const WEB_ADDRESSES = {
  brave: 'https://api.search.brave.com/res/v1/web/search',
  duckDuckGo: 'https://html.duckduckgo.com/html/',
  bing: 'https://www.bing.com/search',
  pictures: 'https://api.openverse.org/v1/images/',
  gmail: 'https://mail.google.com',
  places: 'https://nominatim.openstreetmap.org/search',
  slack: 'https://slack.com/api',
  whatsapp: 'https://web.whatsapp.com/',
};

export type WebAddresses = typeof WEB_ADDRESSES;
