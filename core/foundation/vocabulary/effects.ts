/** What a tool call does, with how much that weighs. */
export const EFFECTS = {
  read: 0,
  owner: 0,
  workspace: 1,
  communicate: 3,
  modify: 2,
  delete: 4,
  purchase: 5,
  security: 6,
  install: 4,
} as const;
export type Effect = keyof typeof EFFECTS;

/** How an action is treated, in rising strictness. */
export const RULE_LEVELS = ['auto', 'on_request', 'ask', 'handoff', 'never'] as const;
export type Level = (typeof RULE_LEVELS)[number];

/** Among equally severe effects the first wins; nothing is milder than `read`. */
export function strictestEffect(...effects: Effect[]): Effect {
  return effects.reduce<Effect>(
    (strictest, effect) => (EFFECTS[effect] > EFFECTS[strictest] ? effect : strictest),
    'read',
  );
}

/** 0 for `auto` to 4 for `never`; -1 for a word that is no level. */
export function levelRank(level: string): number {
  return RULE_LEVELS.indexOf(level as Level);
}

export function strictestLevel(...levels: Level[]): Level {
  return levels.reduce<Level>(
    (strictest, level) => (levelRank(level) > levelRank(strictest) ? level : strictest),
    'auto',
  );
}

/** What a command gets besides its workspace, as far as the system can tell: nothing, the network too, or everything. */
export type Reach = 'workspace' | 'network' | 'computer';
