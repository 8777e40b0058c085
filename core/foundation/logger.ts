/**
 * Defines what a logger is and gives two: one prints each call as a single line, with the facts as
 * JSON, the other drops everything. Warnings and errors go to standard error, information to
 * standard output.
 */
export interface Logger {
  info(message: string, facts?: Record<string, unknown>): void;
  warn(message: string, facts?: Record<string, unknown>): void;
  error(message: string, facts?: Record<string, unknown>): void;
}

export const consoleLogger: Logger = {
  info: (message, facts) => console.log(logLine(message, facts)),
  warn: (message, facts) => console.error(logLine(message, facts)),
  error: (message, facts) => console.error(logLine(message, facts)),
};

export const silentLogger: Logger = { info() {}, warn() {}, error() {} };

function logLine(message: string, facts?: Record<string, unknown>): string {
  return `[kelvo] ${message} ${facts ? JSON.stringify(facts) : ''}`;
}
