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
