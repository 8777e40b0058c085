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

export interface RuntimeConfig {
  /** Holds the database, the vault key, attachments, and each vorl's browser profile, workspace and apps' files. */
  dataDir: string;
  tickMs: number;
  /** Brain calls in one stretch of a project. */
  maxStepsPerTask: number;
  /** Working time after which a project is told to wrap up with what it has; thinking ones get 2.5 times as long. */
  taskWrapUpMs: number;
  /** Working time after which a project writes up what it found; thinking ones get 2.5 times as long. */
  taskLimitMs: number;
  /** Least time between two web searches. */
  searchGapMs: number;
  maxStretchesPerTask: number;
  /** Brain calls in one conversation turn and in one group turn. */
  maxConversationSteps: number;
  maxConcurrentTasksPerVorl: number;
  maxConcurrentTasks: number;
  /** Size of a project's working context at which it is compacted. */
  compactAtChars: number;
  chatCompactAtChars: number;
  /** Size above which a chat is cut before a turn, down to `chatKeepChars`. */
  chatTrimAtChars: number;
  chatKeepChars: number;
  approvalTtlHours: number;
  /** Blocked or declined actions in a row after which a project stops as failed. */
  breakerThreshold: number;
  toolTimeoutMs: number;
  allowPrivateNetwork: boolean;
  /** Output limit of a project's brain calls, and the most that a chat's limit may grow to. */
  maxOutputTokens: number;
  /** Null leaves this engine out of the web search. */
  braveApiKey: string | null;
  webAddresses: WebAddresses;
}

export const DEFAULT_RUNTIME_CONFIG: RuntimeConfig = {
  dataDir: './data',
  tickMs: 1000,
  maxStepsPerTask: 60,
  taskWrapUpMs: 240_000,
  taskLimitMs: 600_000,
  searchGapMs: 1200,
  maxStretchesPerTask: 12,
  maxConversationSteps: 8,
  maxConcurrentTasksPerVorl: 3,
  maxConcurrentTasks: 8,
  compactAtChars: 120_000,
  chatCompactAtChars: 10_000,
  chatTrimAtChars: 13_000,
  chatKeepChars: 4000,
  approvalTtlHours: 72,
  breakerThreshold: 3,
  toolTimeoutMs: 900_000,
  allowPrivateNetwork: false,
  maxOutputTokens: 16_000,
  braveApiKey: null,
  webAddresses: WEB_ADDRESSES,
};
