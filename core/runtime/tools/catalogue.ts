import { handIn } from '../../files/document-tools.ts';
import { updateProfile } from './chat-tools.ts';
import { forget, recall, remember } from './memory-tools.ts';
import {
  answerQuestion,
  askOwner,
  cancelTask,
  delegate,
  getTask,
  listTasks,
  messageOwner,
  startTask,
  waitForTasks,
  waitUntil,
} from './project-tools.ts';
import type { Tool } from './tool.ts';

/** The tools that every vorl has, before its mail, apps and folders bring theirs. */
export const BUILTIN_TOOLS: Tool[] = [
  startTask,
  delegate,
  waitForTasks,
  listTasks,
  getTask,
  cancelTask,
  messageOwner,
  handIn,
  askOwner,
  answerQuestion,
  waitUntil,
  remember,
  recall,
  forget,
  updateProfile,
];
