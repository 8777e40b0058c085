// What mail servers and their clients throw, in words that the owner can act on.

import { isRecord } from '../../../foundation/text/json.ts';
import { collapseSpaces, errorMessage, firstChars } from '../../../foundation/text/text.ts';
import { MailProblem } from '../transport.ts';

export interface ErrorContext {
  provider: string;
  host: string;
  /** Kept out of what the owner is told, should the server repeat it. */
  password?: string;
}

/**
 * Keyed by the account's `provider`; one without an entry gets the general advice in
 * `appPasswordHint`.
 */
const APP_PASSWORD_HINTS: Record<string, string> = {
  gmail:
    'Gmail needs an app password, not your Google password. Turn on 2-step verification, then make one at myaccount.google.com/apppasswords.',
  icloud:
    'iCloud needs an app-specific password, not your Apple ID password. Make one at account.apple.com, under Sign-In and Security.',
  yahoo:
    "Yahoo needs an app password, not your usual password. Make one in your Yahoo account's security page (Generate app password).",
  fastmail:
    'Fastmail needs an app password, not your usual password. Make one under Settings, Privacy & Security, Integrations.',
  outlook:
    "Microsoft didn't accept it. Most Outlook and Microsoft 365 accounts need a sign-in that Vorls doesn't support yet; this works only if your account still allows app passwords.",
};

export function appPasswordHint(provider: string): string {
  return (
    APP_PASSWORD_HINTS[provider] ??
    'Check the email address and password. If your provider offers app passwords, make one and use that.'
  );
}

/**
 * For refusals that the client doesn't mark as such. The number matches both "535 5.7.8" and
 * "535-5.7.8", the last and the continued line of an SMTP answer.
 */
const LOGIN_REFUSED =
  /AUTHENTICATIONFAILED|Invalid credentials|authentication failed|Application-specific password|\b535[ -]|username and password not accepted|login failed/i;

/** How the two clients say that the line went dead. Their words for it are not the server's. */
const HUNG_UP = /^(?:NoConnection|EConnectionClosed|ClosedAfterConnect\w*|ECONNECTION|ESOCKET|EPIPE)$/;

/**
 * The order of the tests decides, as one error can match several. An `ESOCKET` whose message holds
 * ECONNREFUSED also fits `HUNG_UP`, but must be told as a refused connection, so the exact causes
 * come first and the vague ones last.
 */
export function mailErrorFor(error: unknown, { provider, host, password }: ErrorContext): MailProblem {
  if (error instanceof MailProblem) return error;
  // Anything can be thrown. What isn't a record leaves every field empty, matches no test and ends
  // at the last line, where `errorDetail` still finds words for it.
  const facts = isRecord(error) ? error : {};
  const code = textOf(facts.code);
  const text = [facts.message, facts.response, facts.responseText].map(textOf).join(' ');
  // A network error may carry its name in `code`, or only in the message when the client puts a
  // code of its own there, so both are searched.
  const codeOrText = `${code} ${text}`;

  if (
    facts.authenticationFailed === true ||
    facts.serverResponseCode === 'AUTHENTICATIONFAILED' ||
    code === 'EAUTH' ||
    LOGIN_REFUSED.test(text)
  )
    return new MailProblem(appPasswordHint(provider), 'login');
  if (code === 'EDNS' || code === 'EAI_AGAIN' || codeOrText.includes('ENOTFOUND'))
    return new MailProblem(
      `I couldn't find a server called ${host}. Check how it's spelled, and that you're online.`,
      'connect',
    );
  if (codeOrText.includes('ECONNREFUSED'))
    return new MailProblem(
      `${host} refused the connection. Check the server name and the port number.`,
      'connect',
    );
  if (/EHOSTUNREACH|ENETUNREACH|ENETDOWN|EADDRNOTAVAIL/.test(codeOrText))
    return new MailProblem(`I couldn't reach ${host}. Check that you're online.`, 'connect');
  // Comes before the test for missing encryption, so that an untrusted certificate isn't told as a
  // server that offers none.
  if (
    /CERT|SELF_SIGNED|UNABLE_TO_VERIFY|ERR_TLS|HOSTNAME_MISMATCH|ALTNAME/i.test(code) ||
    /certificate|self.signed/i.test(text)
  )
    return new MailProblem(
      `I couldn't trust ${host}'s security certificate, so I stopped. A wrong server name or an expired certificate looks like this.`,
      'secure',
    );
  // OpenSSL's "wrong version number" is TLS spoken to a port that begins in the clear.
  if (
    /^(?:ETLS|EREQUIRETLS)$/.test(code) ||
    facts.tlsFailed === true ||
    /STARTTLS|wrong version number|packet length too long/i.test(text)
  )
    return new MailProblem(
      `${host} doesn't offer an encrypted connection (or it couldn't be set up), so I didn't send your password. I only use servers that can be encrypted.`,
      'secure',
    );
  if (/TIMEDOUT|TIMEOUT|^ECONNRESET$/i.test(code) || /timed out|timeout/i.test(text))
    return new MailProblem(
      `${host} took too long to answer. Check you're online, and the server name and port.`,
      'connect',
    );
  if (code === 'EENVELOPE')
    return new MailProblem(`The server wouldn't take that email: ${errorDetail(error, password)}`);
  if (code === 'ETHROTTLE' || /too many (?:simultaneous )?connections|rate limit|throttl/i.test(text))
    return new MailProblem(
      'The mail server says there are too many connections or requests right now. Try again in a minute.',
      'limit',
    );
  // Only where the server said nothing. If it left an answer before hanging up, its words tell
  // more, and the last line passes them on.
  if (HUNG_UP.test(code) && !facts.response && !facts.responseText)
    return new MailProblem(
      `${host} closed the connection before it had answered. Try again in a moment, and check the server name and port if it keeps happening.`,
      'connect',
    );
  return new MailProblem(`The mail server said: ${errorDetail(error, password)}`);
}

/** Like `mailErrorFor`, but a connection that broke after it stood may have carried the mail. */
export function sendErrorFor(error: unknown, context: ErrorContext): MailProblem {
  const problem = mailErrorFor(error, context);
  // Kinds such as 'login', 'secure' or 'limit' name a definite cause and stay as they are. Only
  // these two can hide a mail that was already on its way.
  if (problem.kind !== 'other' && problem.kind !== 'connect') return problem;
  const { code, syscall, message } = isRecord(error) ? error : ({} as Record<string, unknown>);
  // Goes by the error's own code, as the problem no longer holds it. An `EENVELOPE` isn't among
  // these, so a refused mail stays a refusal.
  const broke = /^(?:ETIMEDOUT|ESOCKET|ECONNECTION|EPROTOCOL|ECONNRESET|EPIPE)$/.test(textOf(code));
  // A network that goes away under a standing connection is "unreachable" too, but in a read or a write.
  const whileConnecting = syscall
    ? syscall === 'connect' || syscall === 'getaddrinfo'
    : /connection timeout|greeting never received|invalid greeting|ECONNREFUSED|ENOTFOUND|EHOSTUNREACH|ENETUNREACH/i.test(
        textOf(message),
      );
  // `ESOCKET` with the syscall "read" ends as 'unsure', with "connect" it stays 'connect'. Without
  // a syscall the message decides: `ETIMEDOUT` with "Connection timeout" came before any mail
  // could go out.
  if (!broke || whileConnecting) return problem;
  return new MailProblem(
    `The connection to ${context.host} broke while the email was going out, so I can't tell whether it was sent. Look in the Sent folder before sending it again.`,
    'unsure',
  );
}

function errorDetail(error: unknown, password?: string): string {
  // The server's own answer goes before the client's message, which may only wrap it.
  const said =
    (isRecord(error) && (textOf(error.responseText) || textOf(error.response))) || errorMessage(error);
  // The password goes out first: once spaces are collapsed or the text is cut at 140, a changed or
  // halved one would no longer match and would stay in. An empty one is skipped, since replacing
  // "" would put "…" between all characters.
  return firstChars(collapseSpaces(password ? said.replaceAll(password, '…') : said), 140);
}

/**
 * Fields of a thrown value can be of any type; whatever isn't a string counts as absent, so the
 * patterns never see "undefined" or "[object Object]".
 */
function textOf(value: unknown): string {
  return typeof value === 'string' ? value : '';
}
