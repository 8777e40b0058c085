// A command that a project runs or asks to run, and why it has to ask: one text for cards, timelines and brains.

export interface CommandLine {
  command: string;
  why: string | null;
}

/** "Reaches out over the network: $ curl x.test", or the bare command. */
export const writeCommandLine = ({ command, why }: CommandLine): string =>
  `${why ? `${why}: ` : ''}$ ${command}`;

const COMMAND_LINE = /^(?:([^$\n]+): )?\$ ([\s\S]+)$/;

export function readCommandLine(text: string): CommandLine | null {
  const [, why = null, command] = COMMAND_LINE.exec(text) ?? [];
  return command ? { command, why } : null;
}
