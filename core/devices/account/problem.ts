export type AccountProblemKind =
  | 'offline'
  | 'invalid'
  | 'wrong'
  | 'signed-out'
  | 'closed'
  | 'taken'
  | 'full'
  | 'rest'
  | 'failed'
  | 'has-data'
  | 'has-changes';

/** Why something couldn't be done with the account, in a sentence for its owner. */
export class AccountProblem extends Error {
  override readonly name = 'AccountProblem';
  readonly kind: AccountProblemKind;
  /** With "rest", when the service said how long. */
  readonly retryAfterSeconds?: number;

  constructor(kind: AccountProblemKind, message: string, retryAfterSeconds?: number) {
    super(message);
    this.kind = kind;
    this.retryAfterSeconds = retryAfterSeconds;
  }
}
