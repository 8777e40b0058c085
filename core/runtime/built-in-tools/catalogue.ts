import { handIn } from '../../files/documents/document-tools.ts';
import type { FamilySwitch } from '../../foundation/vocabulary/family.ts';
import type { ToolGate } from '../../tools/registry.ts';
import type { Tool } from '../../tools/tool.ts';
import { findImages, findProducts, showProducts } from '../../web/card-tools.ts';
import { readWebPage, searchWeb } from '../../web/web-tools.ts';
import { endCall, pass, react, updateProfile } from './chat-tools.ts';
import { connectAccount } from './connect-account.ts';
import { earlierFiles } from './earlier-files.ts';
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
import { createRoutine, listRoutines, setAlarm, updateRoutine } from './routine-tools.ts';
import { suggest } from './suggest-tool.ts';
import { fetchUrl, listFiles, readFile, runCommand, writeFile } from './workspace-tools.ts';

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
  suggest,
  connectAccount,
  answerQuestion,
  waitUntil,
  remember,
  recall,
  forget,
  createRoutine,
  setAlarm,
  listRoutines,
  updateRoutine,
  updateProfile,
  react,
  endCall,
  pass,
  runCommand,
  readFile,
  writeFile,
  listFiles,
  earlierFiles,
  fetchUrl,
  searchWeb,
  readWebPage,
  showProducts,
  findProducts,
  findImages,
];

/** Hides what a guardian doesn't allow, and routines where neither this device nor a paired one runs them. */
export function toolGate(
  family: { allows(what: FamilySwitch): boolean },
  routinesRun: () => boolean,
): ToolGate {
  return ({ app }) => {
    if (app === 'web' || app === 'browser') return family.allows('web');
    // An alarm that nobody rings is worse than none.
    return app !== 'routines' || routinesRun();
  };
}
