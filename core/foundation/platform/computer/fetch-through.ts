import type { Agent } from 'undici';

/** A fetch whose connections have rules of their own, which Node's can't be given. */
export function fetchThrough(rules: Agent.Options): typeof fetch {
  let loaded: Promise<typeof fetch> | undefined;
  return (async (url, init) => {
    // Loaded with the first call: it would take a good part of Kelvo's start.
    loaded ??= load(rules);
    return (await loaded)(url, init);
  }) as typeof fetch;
}

async function load(rules: Agent.Options): Promise<typeof fetch> {
  const { Agent, fetch: fetchWith } = await import('undici');
  const dispatcher = new Agent(rules);
  return ((url: string, init?: object) => fetchWith(url, { ...init, dispatcher })) as unknown as typeof fetch;
}
