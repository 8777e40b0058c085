/**
 * An update takes away the screens that an open page hasn't loaded yet. When it misses one, it begins anew with the
 * server's own; drafts outlast that. Without an answer, or with the same page, only the missing screen says so.
 */
export function beginAnewAfterUpdate(): void {
  window.addEventListener('vite:preloadError', async () => {
    const ownScript = new URL(document.scripts[0]?.src ?? '', document.baseURI).pathname;
    const answer = await fetch('/').catch(() => null);
    if (answer?.ok && !(await answer.text()).includes(ownScript)) window.location.reload();
  });
}
