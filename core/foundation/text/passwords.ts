/** Why this can't be the password of the account with that email; null when it can. */
export function passwordProblem(email: string, password: string): string | null {
  if (password.length < 8) return 'Use a password of at least 8 characters.';
  if (password.length > 256) return 'That password is too long.';
  return normalizeEmail(password) === normalizeEmail(email) ? "Your password can't be your email." : null;
}

export const normalizeEmail = (email: string) => email.normalize('NFKC').trim().toLowerCase();
