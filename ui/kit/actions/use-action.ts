import { useState } from 'react';
import { errorText } from './refusal.ts';
import { toast } from './toast.tsx';
import { useBusy } from './use-busy.ts';

/** Asks the core for something and tells the owner how it went: `told`, or why not. Answers whether it worked. */
export async function attempt(work: () => Promise<unknown>, told?: string): Promise<boolean> {
  try {
    await work();
    if (told) toast(told);
    return true;
  } catch (error) {
    toast(errorText(error));
    return false;
  }
}

/** `attempt` for controls that are disabled while it is under way. */
export function useAction() {
  const [busy, setBusy] = useBusy();

  async function run(work: () => Promise<unknown>, told?: string): Promise<boolean> {
    setBusy(true);
    const worked = await attempt(work, told);
    setBusy(false);
    return worked;
  }

  return { busy, run };
}

/** For forms, which show a refusal in their own place. `explain` puts it into words. */
export function useSubmit(explain: (error: unknown) => string = errorText) {
  const [busy, setBusy] = useBusy();
  const [refusal, setRefusal] = useState<string | null>(null);

  /** Answers whether it worked. */
  async function run(work: () => Promise<unknown>): Promise<boolean> {
    setBusy(true);
    setRefusal(null);
    try {
      await work();
      return true;
    } catch (error) {
      setRefusal(explain(error));
      return false;
    } finally {
      setBusy(false);
    }
  }

  return { busy, refusal, clearRefusal: () => setRefusal(null), run };
}
