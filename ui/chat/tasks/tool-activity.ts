import type { ToolName } from '../../../core/tools/tool-names.ts';
import type { IconName } from '../../kit/icon.tsx';

export interface ToolActivity {
  label: string;
  icon: IconName;
}

const READING: ToolActivity = { label: 'Reading a page…', icon: 'globe' };

const TOOL_ACTIVITY: Record<string, ToolActivity> = {
  search_web: { label: 'Searching the web…', icon: 'search' },
  read_page: READING,
  fetch_url: READING,
  find_products: { label: 'Finding products…', icon: 'grid' },
  show_products: { label: 'Looking at products…', icon: 'grid' },
  find_images: { label: 'Finding pictures…', icon: 'grid' },
} satisfies Partial<Record<ToolName, ToolActivity>>;

/** What a vorl is doing while it uses a tool; null for tools that need no mention. */
export const toolActivity = (tool: string): ToolActivity | null => TOOL_ACTIVITY[tool] ?? null;
