/** At most the first `limit` bytes of a request's or answer's body; the rest isn't even received. */
export async function readStart(
  message: Pick<Body, 'body'>,
  limit: number,
): Promise<{ bytes: Uint8Array; isWhole: boolean }> {
  const reader = message.body?.getReader();
  const chunks: Uint8Array<ArrayBuffer>[] = [];
  let left = limit;
  while (reader && left >= 0) {
    const { done, value } = await reader.read();
    if (done) break;
    chunks.push(value);
    left -= value.length;
  }
  const isWhole = left >= 0;
  if (!isWhole) await reader?.cancel().catch(() => undefined);
  const start = new Blob(chunks).slice(0, limit);
  return { bytes: new Uint8Array(await start.arrayBuffer()), isWhole };
}
