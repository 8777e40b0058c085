/*
 * Runs `promisesFile` over messages in several languages that do or don't say that a file comes
 * along.
 */
import { expect, test } from 'vitest';
import { promisesFile } from './no-files.ts';

// Each list is one string, parted at "|", so an example can't contain that sign itself.
test.each([
  [
    'Hi Ana, please find the signed contract attached.|The invoice is attached.|Attached is my CV.|Hi Ana, here are the photos of the flat.|I’ve attached the lease|Anbei die Rechnung.|Ci-joint le contrat|Te adjunto el contrato',
    true,
  ],
  [
    'I have read the attached lease, and it is fine.|Is the file attached?|Here is the form: https://forms.example/7|I am very attached to Rex|Here is my address: Rua Augusta 7|I send you the contract tomorrow|The report is late|Here is my report: five hours on Monday.',
    false,
  ],
])('that a file comes with it, is said by %s: %s', (texts, isSaid) => {
  // The text doubles as the assertion's message and so names the example that failed.
  for (const text of texts.split('|')) expect(promisesFile(text), text).toBe(isSaid);
});
