// What the keys and codes that an owner pastes look like. Only whoever made one can tell whether it is good.

export const CLOUD_CODE_PREFIX = 'vi1.';
export const OPENAI_KEY_PREFIX = 'sk-';
export const CLAUDE_KEY_PREFIX = 'sk-ant-';
export const PAIRING_CODE_PREFIX = 'vorls1.';
export const FAMILY_CODE_PREFIX = 'vorlsfam1.';

/** An account code of the hosted service. */
export const isCloudCode = (text: string): boolean => /^vi1\.[\w-]{8,}\.[\w-]{20,}$/.test(text);

export const isOpenAIKey = (text: string): boolean => /^sk-(?!ant-)[\w-]{20,}$/.test(text);

export const isClaudeKey = (text: string): boolean => /^sk-ant-[\w-]{16,}$/.test(text);
