import { updateProfile } from './chat-tools.ts';
import { forget, recall, remember } from './memory-tools.ts';
import type { Tool } from './tool.ts';

/** The tools that every vorl has, before its mail, apps and folders bring theirs. */
export const BUILTIN_TOOLS: Tool[] = [remember, recall, forget, updateProfile];
