/**
 * Kelvo comes with no service behind it: until a setting names one, its address lies under `.invalid`. Then this is
 * what the owner is told of a failed request, as checking the connection would be in vain. Null for a real address.
 */
export function missingService(address: string, service: string): string | null {
  return URL.parse(address)?.hostname.endsWith('.invalid')
    ? `Kelvo was set up without ${service}, so there is nothing to reach. Its README says how to add one.`
    : null;
}
