/*
 * Puts an app's status and the names of its tools into words for the owner.
 */
import type { AppView } from '../../../../api/views.ts';
import { formatCounted } from '../../../kit/words/counts.ts';

export function appStatus({ status, servers, tools, skills }: AppView): {
  text: string;
  tone: 'muted' | 'red' | 'green';
} {
  if (status === 'off') return { text: 'Off', tone: 'muted' };
  if (status === 'error') return { text: "Couldn't connect", tone: 'red' };
  if (status === 'connecting') return { text: 'Connecting…', tone: 'muted' };

  // The states above leave out the skills; from here on they are added when there are some.
  const withSkills = skills.length > 0 ? ` · ${formatCounted(skills.length, 'skill')}` : '';
  if (status === 'idle') return { text: `Connects when needed${withSkills}`, tone: 'muted' };
  // Any status not handled above counts as up. An app without servers has nothing to connect to,
  // so it reads "Ready" and no tools are counted.
  const ready =
    Object.keys(servers).length > 0 ? `Connected · ${formatCounted(tools.length, 'tool')}` : 'Ready';
  return { text: ready + withSkills, tone: 'green' };
}

/** "listPullRequests" reads "List pull requests". */
export function humanizeName(name: string): string {
  // "get_userID" first becomes "get_user ID", then "get user ID", and the last line makes it "Get
  // user id". Capitals after the first letter are lost, even in abbreviations.
  const words = name
    .replace(/([a-z0-9])([A-Z])/g, '$1 $2')
    .replace(/[_-]+/g, ' ')
    .trim();
  return words.charAt(0).toUpperCase() + words.slice(1).toLowerCase();
}
