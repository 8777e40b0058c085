// What an Ollama server tells, line by line, while it downloads a model.

export interface PullProgress {
  model: string;
  status: string;
  completedBytes: number;
  totalBytes: number;
  done: boolean;
  error: string | null;
}

export const DOWNLOAD_STOPPED = 'The download stopped before it finished.';

interface PullLine {
  status?: string;
  digest?: string;
  total?: number;
  completed?: number;
  error?: string;
}

/** Keeps the progress up to date; false when the download ended before it was complete. */
export async function followPull(
  body: ReadableStream<Uint8Array<ArrayBuffer>>,
  progress: PullProgress,
  signal: AbortSignal,
): Promise<boolean> {
  // By digest, because a layer is reported again and again with its count so far. Replacing its
  // entry keeps it from being added twice: 100 of 100 and 10 of 50 make 110 of 150.
  const layers = new Map<string, { total: number; completed: number }>();
  const sumOf = (part: 'total' | 'completed') =>
    [...layers.values()].reduce((sum, layer) => sum + layer[part], 0);

  for await (const line of linesOf(body)) {
    // Stops before a line that arrives after a cancel can overwrite the progress.
    signal.throwIfAborted();
    const { status, digest, total, completed = 0, error }: PullLine = JSON.parse(line);
    if (error) throw new Error(error);
    // Lines without a layer or a size change the status at most, and leave the sums alone.
    if (digest && total) {
      layers.set(digest, { total, completed });
      progress.totalBytes = sumOf('total');
      progress.completedBytes = sumOf('completed');
    }
    if (status) progress.status = status;
    if (status === 'success') {
      progress.completedBytes = progress.totalBytes;
      progress.done = true;
      return true;
    }
  }
  return false;
}

async function* linesOf(body: ReadableStream<Uint8Array<ArrayBuffer>>): AsyncGenerator<string> {
  let rest = '';
  for await (const text of body.pipeThrough(new TextDecoderStream())) {
    const lines = (rest + text).split('\n');
    // The last part may be half a line, so it waits for the next piece of text.
    rest = lines.pop() ?? '';
    yield* lines.filter((line) => line.trim());
  }
  // A last line without a line break still counts; it may hold the error.
  if (rest.trim()) yield rest;
}
