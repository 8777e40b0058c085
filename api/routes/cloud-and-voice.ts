/*
 * Registers the HTTP routes for the owner's Claude key, for the cloud brain with its key and
 * settings, and for turning speech into text and back. The work is done by an injected
 * `ClaudeKeySetting` or `CloudSetup`, and either may be absent. `changeable` and `available` check
 * for that before a body is read and answer 409. Failures of the injected calls mostly pass
 * through `refuse`, which gives them a status and a sentence. After a change, the state is read
 * again for the answer, so the caller sees what now holds.
 */
import { z } from 'zod';
import { CLAUDE_KEY_PREFIX, isClaudeKey } from '../../core/foundation/text/key-forms.ts';
import { errorMessage } from '../../core/foundation/text/text.ts';
import { within } from '../../core/foundation/time-limits.ts';
import { OPENAI_VOICES } from '../../core/foundation/vocabulary/voices.ts';
import type { AccountKey, CloudSetup } from '../../core/models/cloud/cloud-setup.ts';
import { MANAGED_DEVICE } from '../../core/models/cloud/cloud-trouble.ts';
import type { CloudView } from '../brain-views.ts';
import { HttpError, queryOf, readBodyStart, readJsonBody } from '../http.ts';
import type { RouteContext } from '../route-context.ts';

/** Where the key for the boost comes from. */
export interface ClaudeKeySetting {
  /**
   * 'environment' means the key can't be changed or removed through these routes; null means there
   * is no key.
   */
  source(): 'saved' | 'environment' | null;
  /** Fails with a sentence for the owner, and changes nothing, when Claude doesn't take the key. */
  save(key: string): Promise<void>;
  remove(): void;
}

/**
 * The most audio read from one upload. A longer one is refused as a whole, not cut and transcribed
 * in part.
 */
const MAX_AUDIO_BYTES = 4_000_000;

/**
 * Trims before it measures: a value of nothing but spaces fails as empty, and spaces around a key
 * don't count towards the limit.
 */
const words = (most: number) => z.string().trim().min(1).max(most);
export const claudeKeyBody = z.object({ key: words(300) });
export const cloudKeyBody = z.object({ key: words(600) });
/**
 * Each field may be left out, so `{ voice: true }` alone is a valid change.
 */
export const cloudBody = z.object({ enabled: z.boolean(), model: words(100), voice: z.boolean() }).partial();
export const speechBody = z.object({
  text: words(2000),
  voice: z.enum(OPENAI_VOICES),
  accent: z.enum(['American', 'British']).optional(),
  format: z.enum(['wav', 'pcm']).optional(),
});

export function claudeKeyRoutes({ app }: RouteContext, setting?: ClaudeKeySetting): void {
  // Gives back the setting once it is known to be present and not fixed by the environment. Each
  // caller passes its own sentence for the second case.
  function changeable(whenFromEnvironment: string): ClaudeKeySetting {
    if (!setting) throw new HttpError("Boost with Claude can't be set up from the app here.", 409);
    if (setting.source() === 'environment') throw new HttpError(whenFromEnvironment, 409);
    return setting;
  }

  app.put('/api/settings/claude', async (c) => {
    const claude = changeable(
      'A Claude key is already set where Kelvo runs (ANTHROPIC_API_KEY). Change it there.',
    );
    const { key } = await readJsonBody(c, claudeKeyBody);
    // A key of the wrong form is turned down here, before `save` is tried with it.
    if (!isClaudeKey(key))
      throw new HttpError(`That doesn't look like a Claude key. They start with “${CLAUDE_KEY_PREFIX}”.`);
    await claude.save(key).catch(refuse(400, "That key didn't work."));
    return c.json({ ok: true, source: claude.source() });
  });

  app.delete('/api/settings/claude', (c) => {
    const claude = changeable('That key is set where Kelvo runs (ANTHROPIC_API_KEY).');
    claude.remove();
    return c.json({ ok: true, source: claude.source() });
  });
}

export function cloudRoutes({ app, runtime }: RouteContext, setup?: CloudSetup): void {
  app.get('/api/settings/cloud', async (c) => {
    const view = cloudView(runtime, setup);
    // The model list is added only when the caller sends `models=1` and a key is in place;
    // everyone else gets the plain view at once.
    if (!setup || !view.source || queryOf(c, 'models') !== '1') return c.json(view);
    // The list is an extra. If fetching it fails, the view still goes out, with an empty `models`.
    const models = await within(10_000, setup.models(), []).catch(() => []);
    return c.json({ ...view, models });
  });

  app.patch('/api/settings/cloud', async (c) => {
    const cloud = available(setup);
    // The body is read before `update` is called, so a malformed body keeps its own error and only
    // a failing update goes through `refuse`.
    await cloud.update(await readJsonBody(c, cloudBody)).catch(refuse(400));
    return c.json({ ok: true, ...cloud.state() });
  });

  app.put('/api/settings/cloud/key', async (c) => {
    const cloud = available(setup);
    const { key } = await readJsonBody(c, cloudKeyBody);
    // Saving also yields the models, so the caller can offer them without a second request.
    const models = await cloud.saveKey(key).catch(refuse(400));
    return c.json({ ok: true, models, ...cloud.state() });
  });

  app.delete('/api/settings/cloud/key', (c) => {
    const cloud = available(setup);
    // Only a saved key can be taken away from here, so one from the environment is refused before
    // `removeKey` runs.
    if (cloud.state().source === 'environment')
      throw new HttpError('That key is set where Kelvo runs (OPENAI_API_KEY).', 409);
    cloud.removeKey();
    return c.json({ ok: true, ...cloud.state() });
  });

  app.get('/api/cloud/key', async (c) => c.json(await shownKey(available(setup).showKey()), 200, UNSTORED));
  app.post('/api/cloud/key/new', async (c) =>
    c.json(await shownKey(available(setup).newKey()), 200, UNSTORED),
  );

  app.post('/api/cloud/restore', async (c) => {
    const cloud = available(setup);
    const { key } = await readJsonBody(c, cloudKeyBody);
    // Must stay ahead of `useKey`, so that a managed device is refused before anything changes.
    if (runtime.family.managed()) throw new HttpError(MANAGED_DEVICE, 409);
    await cloud.useKey(key).catch(refuse(400));
    return c.json({ ok: true, ...cloudView(runtime, cloud) });
  });
}

export function hostedVoiceRoutes({ app }: RouteContext, setup?: CloudSetup): void {
  app.post('/api/voice/transcribe', async (c) => {
    const { voice } = available(setup);
    // Drops the parameters: `audio/webm;codecs=opus` becomes `audio/webm`. A missing header
    // becomes an empty type, which fails the next check with 415.
    const [type = ''] = (c.req.header('content-type') ?? '').split(';');
    if (!/^audio\//i.test(type)) throw new HttpError('Send audio.', 415);
    const { bytes, isWhole } = await readBodyStart(c.req.raw, MAX_AUDIO_BYTES);
    if (!isWhole || !bytes.length) throw new HttpError('That audio is empty or too long.', 413);
    const text = await voice.transcribe(bytes, type.trim()).catch(refuse(502, "Couldn't hear that."));
    return c.json({ text });
  });

  app.post('/api/voice/speak', async (c) => {
    const cloud = available(setup);
    const { text, voice, accent, format } = await readJsonBody(c, speechBody);
    // Only a failure before the stream is handed over can become a 502. Once the body is being
    // sent, the status has already gone out as 200.
    const { stream, type } = await cloud.voice
      .speak(text, voice, accent, format)
      .catch(refuse(502, "Couldn't say that."));
    return c.body(stream, 200, { 'content-type': type, 'cache-control': 'no-store' });
  });

  app.post('/api/voice/warm', async (c) => {
    // Without a cloud setup there is nothing to warm, and the answer is still 204, unlike the
    // other voice routes, which refuse with 409.
    await setup?.voice.warmVoice();
    return c.body(null, 204);
  });
}

/**
 * `managed` comes after the spread state, so the family's answer wins over a field of the same
 * name.
 */
export function cloudView({ family }: RouteContext['runtime'], cloud?: CloudSetup): CloudView {
  return cloud ? { available: true, ...cloud.state(), managed: family.managed() } : { available: false };
}

/**
 * Keeps answers that carry a key out of caches. It is declared below the routes that use it, which
 * works because they read it only when a request arrives.
 */
const UNSTORED = { 'cache-control': 'no-store' };

/**
 * Sorts three outcomes: a rejected promise becomes 502, an answer with `none` becomes 409 with
 * that text as the sentence, and anything else is the key to show.
 */
async function shownKey(asked: Promise<AccountKey>): Promise<{ key: string }> {
  const answer = await asked.catch(refuse(502));
  if ('none' in answer) throw new HttpError(answer.none, 409);
  return answer;
}

function available(cloud?: CloudSetup): CloudSetup {
  if (!cloud) throw new HttpError("The cloud brain isn't available here.", 409);
  return cloud;
}

/** Hands a failure on to the owner in its own words. */
function refuse(status: number, whenSilent = "That didn't work.") {
  // Made for `.catch`: returning `never` keeps the awaited type that of the success value. With
  // `refuse(502, "Couldn't hear that.")`, an error with a message keeps it, and one without gets
  // that sentence; both answer 502.
  return (error: unknown): never => {
    throw new HttpError(errorMessage(error) || whenSilent, status);
  };
}
