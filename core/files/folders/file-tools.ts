import type { Tool, ToolProvider } from '../../tools/tool.ts';
import { changingTools } from './changing-tools.ts';
import { lookingTools } from './looking-tools.ts';
import type { SharedFolders } from './shared-folders.ts';

/** Offers the file tools to vorls that have a shared folder. */
export class FileToolProvider implements ToolProvider {
  readonly #files: SharedFolders;
  readonly #tools: Tool[];

  constructor(files: SharedFolders, withoutTools: string[] = []) {
    this.#files = files;
    this.#tools = [...lookingTools(files), ...changingTools(files)].filter(
      ({ name }) => !withoutTools.includes(name),
    );
  }

  async toolsFor(vorlId: string): Promise<Tool[]> {
    return this.#files.grants(vorlId).length > 0 ? this.#tools : [];
  }
}
