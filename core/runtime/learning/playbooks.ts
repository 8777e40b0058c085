/*
 * Keeps write-ups of finished projects as the skills of a single app per vorl, and lets them be
 * listed, edited, removed and cleared. A new one comes about in two steps: digest turns a task
 * into text, then write sends that text to a brain, parses the answer and saves the result as a
 * skill. Nothing is cached here: each call looks the app up again in the store by its source, and
 * the app is first installed when the first playbook is saved.
 */
import type { AppDraft } from '../../apps/manifests.ts';
import { oneLineCut } from '../../brains/memory/lesson-text.ts';
import { RuntimeError } from '../../foundation/errors.ts';
import { looksSecret } from '../../foundation/text/sensitive-data.ts';
import { errorMessage, firstChars } from '../../foundation/text/text.ts';
import type { Plugin, Skill, Task } from '../../foundation/vocabulary/records.ts';
import { typedFor } from '../../tools/policy/owner-order.ts';
import { cleanerFor, formRequest, type LearningContext } from './context.ts';
import { draftPlaybook, type Playbook, playbookDigest, playbookForm } from './playbook-draft.ts';
import { leaveToLearn } from './switch.ts';

export const PLAYBOOKS_TITLE = 'My playbooks';
export const MAX_PLAYBOOKS = 8;

/**
 * The source is what #appOf recognises the app by, so changing it would cut off playbooks already
 * saved. The empty skills list is replaced with the first playbook on install.
 */
const PLAYBOOK_APP: AppDraft = {
  name: 'my-playbooks',
  title: PLAYBOOKS_TITLE,
  description: 'How I did things that went well, written down so I can do them the same way.',
  source: 'playbooks',
  root: null,
  servers: {},
  skills: [],
  effects: {},
};

export interface PlaybookView extends Playbook {
  /** Whether the app that holds the playbooks is on. */
  enabled: boolean;
  appId: string;
}

/**
 * The name is left out because edit and remove find a playbook by it, so an edit can't rename one.
 */
export type PlaybookChange = Partial<Omit<Playbook, 'name'>>;

export type Written = { status: 'saved'; name: string } | { status: 'full' | 'aborted' | 'failed' };

export interface PlaybookOptions extends LearningContext {
  plugins: { install(vorlId: string, drafts: AppDraft[]): unknown };
}

/** Write-ups of projects that went well. They are the skills of an app of their own, so projects load them like any other. */
export class PlaybookService {
  readonly #needs: PlaybookOptions;

  constructor(options: PlaybookOptions) {
    this.#needs = options;
  }

  list(vorlId: string): PlaybookView[] {
    const app = this.#appOf(vorlId);
    return app?.skills.map((skill) => viewOf(app, skill)) ?? [];
  }

  edit(vorlId: string, name: string, change: PlaybookChange): PlaybookView {
    const { store, vault } = this.#needs;
    const { app, skill: old } = this.#find(vorlId, name);
    const content = change.content?.trim() ?? old.content ?? '';
    const description = change.description ?? old.description;
    // Checked on the full text, before the cuts below, so a secret that would be cut in half is
    // still noticed. Nothing has been stored yet when this throws.
    if (looksSecret(`${content}\n${description}`, vault.values(vorlId)))
      throw new RuntimeError(
        "That looks like a password, a card or an account number. A playbook doesn't keep those.",
      );

    const changed = { ...old, content: firstChars(content, 4000), description: oneLineCut(description, 120) };
    // The identity check works because #find takes the skill out of this very app object; a copy
    // would match nothing and the edit would be lost.
    store.updatePlugin({ ...app, skills: app.skills.map((skill) => (skill === old ? changed : skill)) });
    return viewOf(app, changed);
  }

  remove(vorlId: string, name: string): void {
    const { app, skill } = this.#find(vorlId, name);
    this.#needs.store.updatePlugin({ ...app, skills: app.skills.filter((other) => other !== skill) });
  }

  /** Answers how many there were. */
  clear(vorlId: string): number {
    // Read before the delete, since the count comes from this copy. Unlike remove, which leaves
    // the app in place even with no skills left, this deletes the app itself.
    const app = this.#appOf(vorlId);
    if (app) this.#needs.store.deletePlugin(app.id);
    return app?.skills.length ?? 0;
  }

  /** What a playbook can be written from; null when too little is known of the project. */
  digest(task: Task): string | null {
    const { id, vorlId, origin, goal } = task;
    // What the owner typed comes first. A routine's task may have no such words, so its goal
    // stands in; for other origins the request stays empty.
    const request = typedFor(task) || (origin === 'routine' ? goal : '');
    return playbookDigest(
      cleanerFor(this.#needs, vorlId)(request, 300),
      this.#needs.store.getTaskTranscript(id),
    );
  }

  async write(vorlId: string, digest: string, signal: AbortSignal): Promise<Written> {
    const { store, router, vault, log } = this.#needs;
    // Checked before the brain is asked, so a full shelf costs no call.
    if (this.list(vorlId).length >= MAX_PLAYBOOKS) return { status: 'full' };
    // Has to be taken before the await: it remembers the state of the switch now and compares it
    // once the answer is in.
    const mayLearn = leaveToLearn(store, vorlId);
    try {
      const { text } = await router.run('reflect', formRequest(playbookForm(), digest, signal), {
        vorlId,
        taskId: null,
      });
      if (signal.aborted || !mayLearn()) return { status: 'aborted' };
      const playbook = draftPlaybook(text, vault.values(vorlId));
      return playbook ? { status: 'saved', name: this.#save(vorlId, playbook) } : { status: 'failed' };
    } catch (error) {
      // An abort can also surface as a thrown error; it is reported as aborted and not logged as a
      // failure.
      if (signal.aborted) return { status: 'aborted' };
      log.warn("couldn't write a playbook", { vorlId, error: errorMessage(error) });
      return { status: 'failed' };
    }
  }

  /** Answers the name that it got, which no other skill of the vorl has. */
  #save(vorlId: string, playbook: Playbook): string {
    const { store, plugins } = this.#needs;
    // Compares in lower case across the skills of every plugin, not just the playbooks. With
    // "Trip" and "trip 2" taken, a new "Trip" tries "Trip 2" and ends up as "Trip 3".
    const taken = store
      .listPlugins(vorlId)
      .flatMap(({ skills }) => skills.map(({ name }) => name.toLowerCase()));
    let { name } = playbook;
    for (let n = 2; taken.includes(name.toLowerCase()); n++) name = `${playbook.name} ${n}`;

    const skill = { ...playbook, name, path: '' };
    const app = this.#appOf(vorlId);
    if (app) store.updatePlugin({ ...app, skills: [...app.skills, skill] });
    else plugins.install(vorlId, [{ ...PLAYBOOK_APP, skills: [skill] }]);
    return name;
  }

  #appOf(vorlId: string): Plugin | undefined {
    return this.#needs.store.listPlugins(vorlId).find(({ source }) => source === PLAYBOOK_APP.source);
  }

  #find(vorlId: string, name: string): { app: Plugin; skill: Skill } {
    const app = this.#appOf(vorlId);
    const skill = app?.skills.find((skill) => skill.name === name);
    if (!app || !skill) throw new RuntimeError("There's no playbook by that name.", 404);
    return { app, skill };
  }
}

function viewOf({ id, enabled }: Plugin, { name, description, content = '' }: Skill): PlaybookView {
  return { name, description, content, enabled, appId: id };
}
