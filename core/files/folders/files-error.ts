import { RuntimeError } from '../../foundation/errors.ts';

export type FilesProblem = 'refused' | 'missing' | 'private';

const STATUSES: Record<FilesProblem, number> = { refused: 400, missing: 404, private: 403 };

/** A folder or file that can't be used, in a sentence for the owner and the vorl alike. */
export class FilesError extends RuntimeError {
  override readonly name = 'FilesError';
  readonly problem: FilesProblem;

  constructor(message: string, problem: FilesProblem = 'refused') {
    super(message, STATUSES[problem]);
    this.problem = problem;
  }
}

export function isDenied(error: unknown): boolean {
  return ['EACCES', 'EPERM', 'EROFS'].includes(Object(error).code);
}

/** Tells what the system refuses without its own words, which name the real path. */
export async function onDisk<Done>(path: string, work: () => Promise<Done>): Promise<Done> {
  try {
    return await work();
  } catch (error) {
    const { code } = Object(error);
    if (typeof code !== 'string') throw error;
    if (isDenied(error))
      throw new FilesError(`This computer won't let Kelvo do that with ${path} (permission denied).`);
    throw new FilesError(
      code === 'ENOSPC' ? 'The disk is full.' : `That didn't work with ${path} (${code}).`,
    );
  }
}
