// Reads a shell script into its commands the way a shell does, without running any of it.

import { escapeRegExp } from '../../foundation/text/text.ts';

export interface ShellCommand {
  /** The program and its arguments, without their quotes. */
  words: string[];
  /** The files that it is redirected to or from. */
  files: string[];
  /** What a here-document gives it to read. */
  input: string;
  /** True when it reads what another command writes. */
  piped: boolean;
}

/** Every command of a script, also those inside brackets, substitutions and here-documents. */
export function readShellScript(script: string): ShellCommand[] {
  return new ScriptReader(script).commands;
}

/** The script itself, or the inside of a pair of brackets. */
interface Level {
  command: ShellCommand;
  /** Null between words; quotes can make an empty one. */
  word: string | null;
  /** What the next word is when it is no argument. */
  next: 'file' | 'input' | null;
  quoted: boolean;
  /** Inside `case … esac` a closing bracket ends a pattern. */
  openCases: number;
}

interface HereDocument {
  command: ShellCommand;
  end: string;
  mayBeIndented: boolean;
  expands: boolean;
}

type Rule = [pattern: RegExp, act: (found: RegExpExecArray) => void];

class ScriptReader {
  readonly commands: ShellCommand[] = [];
  readonly #script: string;
  #at = 0;
  #level = newLevel(false);
  readonly #outerLevels: Level[] = [];
  /** Those announced on the line being read; their text begins on the next. */
  #documents: HereDocument[] = [];

  constructor(script: string) {
    this.#script = script;
    while (this.#at < script.length)
      this.#step(this.#level.quoted ? this.#insideQuotes : this.#outsideQuotes);
    while (this.#outerLevels.length > 0) this.#closeBracket();
    this.#endCommand();
  }

  #step(rules: Rule[]): void {
    for (const [pattern, act] of rules) {
      pattern.lastIndex = this.#at;
      const found = pattern.exec(this.#script);
      if (!found) continue;
      this.#at = pattern.lastIndex;
      act(found);
      return;
    }
  }

  // The first rule that fits what comes next is taken. Sums, as in "$((a / b))", are no commands.
  readonly #substitutions: Rule[] = [
    [/\$\(\((?:[^()$`]|\$(?!\())*\)\)/y, () => this.#add('0')],
    [/\$\(/y, () => this.#openSubstitution()],
    [/`((?:\\.|[^`\\])*)`?/sy, ([, script = '']) => this.#substitute(script.replace(/\\([`$"\\])/g, '$1'))],
  ];

  readonly #insideQuotes: Rule[] = [
    [/"/y, () => this.#quote(false)],
    [/\\\n/y, () => undefined],
    [/\\([$`"\\])/y, ([, character = '']) => this.#add(character)],
    ...this.#substitutions,
    [/[^"\\$`]+|./sy, ([text]) => this.#add(text)],
  ];

  readonly #outsideQuotes: Rule[] = [
    [/\\\n/y, () => undefined],
    [/\\(.)/sy, ([, character = '']) => this.#add(character)],
    [/'([^']*)'?/y, ([, text = '']) => this.#add(text)],
    [/\$'((?:\\.|[^'\\])*)'?/sy, ([, text = '']) => this.#add(decodeEscapes(text))],
    [/\$?"/y, () => this.#quote(true)],
    ...this.#substitutions,
    [/[<>]\(/y, () => this.#openSubstitution()],
    [/\(/y, () => this.#openBracket()],
    [/\)/y, () => (this.#level.openCases > 0 ? this.#endPattern() : this.#closeBracket())],
    [/<<<[ \t]*/y, () => this.#redirect('input')],
    [/<<(-?)[ \t]*((?:\\.|'[^']*'|"[^"]*"|[^\s\\'"()<>;&|])+)/sy, (found) => this.#announceDocument(found)],
    [/&?[<>]+[&|]?[ \t]*/y, () => this.#redirect('file')],
    [/(?<![^ \t\n;&|()])#[^\n]*/y, () => undefined],
    [/\n/y, () => this.#endLine()],
    [/\|(?!\|)&?/y, () => this.#pipe()],
    [/[;&|]+/y, () => this.#endCommand()],
    [/(?<![^ \t\n;&|()])[{}](?![^ \t\n;&|()])/y, () => this.#endCommand()],
    [
      /(?<![^ \t\n;&|()])(?:if|then|elif|else|while|until|do|!|case|esac)(?![^ \t\n;&|()])/y,
      ([word]) => this.#readKeyword(word),
    ],
    [/[ \t\r]+/y, () => this.#endWord()],
    [/[^\s\\'"`$()<>;&|#{}]+|./sy, ([text]) => this.#add(text)],
  ];

  #add(text: string): void {
    this.#level.word = (this.#level.word ?? '') + text;
  }

  #quote(quoted: boolean): void {
    this.#add('');
    this.#level.quoted = quoted;
  }

  #endWord(): void {
    const { command, word, next } = this.#level;
    if (word === null) return;
    if (next === 'file') command.files.push(word);
    else if (next === 'input') command.input += word;
    else command.words.push(word);
    this.#level.word = this.#level.next = null;
  }

  /** A keyword counts only where a command can begin, and is no part of that command. */
  #readKeyword(word: string): void {
    const begins = isEmpty(this.#level.command);
    if (begins && word === 'case') this.#level.openCases++;
    if (begins && word === 'esac') this.#level.openCases--;
    if (!begins || word === 'case') this.#add(word);
  }

  /** What stands before a pattern's bracket is no command. */
  #endPattern(): void {
    this.#level.word = null;
    this.#level.command = newCommand(false);
  }

  /** An empty command goes on: a pipe may lead over a line break or into brackets. */
  #endCommand(): void {
    this.#endWord();
    const { command } = this.#level;
    if (isEmpty(command)) return;
    this.commands.push(command);
    this.#level.command = newCommand(false);
  }

  #pipe(): void {
    this.#endCommand();
    this.#level.command.piped = true;
  }

  #redirect(next: 'file' | 'input'): void {
    if (/^\d+$/.test(this.#level.word ?? '')) this.#level.word = null;
    this.#endWord();
    this.#level.next = next;
  }

  #openSubstitution(): void {
    this.#add('$()');
    this.#outerLevels.push(this.#level);
    this.#level = newLevel(false);
  }

  #openBracket(): void {
    this.#endCommand();
    this.#outerLevels.push(this.#level);
    this.#level = newLevel(this.#level.command.piped);
  }

  #closeBracket(): void {
    this.#endCommand();
    this.#level = this.#outerLevels.pop() ?? this.#level;
  }

  #substitute(script: string): void {
    this.#add('$()');
    this.commands.push(...readShellScript(script));
  }

  #announceDocument([, dash, word = '']: RegExpExecArray): void {
    this.#redirect('input');
    this.#level.next = null;
    const end = word.replace(/['"\\]/g, '');
    const { command } = this.#level;
    this.#documents.push({ command, end, mayBeIndented: dash === '-', expands: word === end });
  }

  #endLine(): void {
    this.#endCommand();
    const documents = this.#documents;
    this.#documents = [];
    for (const document of documents) this.#readDocument(document);
  }

  #readDocument({ command, end, mayBeIndented, expands }: HereDocument): void {
    const lastLine = new RegExp(
      `(?<![^\\n])${mayBeIndented ? '\\t*' : ''}${escapeRegExp(end)}(?![^\\n])`,
      'g',
    );
    lastLine.lastIndex = this.#at;
    const found = lastLine.exec(this.#script);
    const text = this.#script.slice(this.#at, found?.index);
    this.#at = found ? lastLine.lastIndex + 1 : this.#script.length;

    command.input += text;
    // Its substitutions are those of a quoted text, here an argument of the command that does nothing.
    if (expands) this.commands.push(...readShellScript(`: "${text.replaceAll('"', '')}"`).slice(0, -1));
  }
}

function newLevel(piped: boolean): Level {
  return { command: newCommand(piped), word: null, next: null, quoted: false, openCases: 0 };
}

function isEmpty({ words, files, input }: ShellCommand): boolean {
  return words.length + files.length + input.length === 0;
}

function newCommand(piped: boolean): ShellCommand {
  return { words: [], files: [], input: '', piped };
}

/** The characters behind "\x2f", "\057" and "\u002f" in a text quoted as $'…'. */
function decodeEscapes(text: string): string {
  const escapes = /\\(?:x([\da-fA-F]{1,2})|u([\da-fA-F]{1,4})|U([\da-fA-F]{1,8})|([0-7]{1,3})|(.))/gs;
  return text.replace(escapes, (_, byte, short, long, octal, other) => {
    const code = octal ? Number.parseInt(octal, 8) : Number.parseInt(byte ?? short ?? long, 16);
    return other ?? String.fromCodePoint(Math.min(code, 0x10ffff));
  });
}
