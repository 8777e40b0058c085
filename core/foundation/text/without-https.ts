/** What whoever adds an app should know of its address; "" where nobody else can answer there. */
export function whoElseAnswers(address: string): string {
  const { protocol, hostname = '' } = URL.parse(address.trim()) ?? {};
  if (protocol !== 'http:' || /^(?:localhost|127\..*|\[::1\])$/.test(hostname)) return '';
  return 'Without https, whoever answers there in another network, such as a café’s, gets its key and what it is told.';
}
