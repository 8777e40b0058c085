/*
 * Renders a settings row that links to the problem-report address given at build time, or nothing
 * at all when the build was given none.
 */
import { LinkRow } from '../../kit/rows/rows.tsx';
import { Section } from '../../kit/rows/section.tsx';

/** Whoever builds Kelvo for others says where problems are reported. */
const REPORT_URL: string | undefined = import.meta.env.VITE_KELVO_REPORT_URL;

export function HelpSection() {
  if (!REPORT_URL) return null;
  return (
    <Section title="Help">
      <LinkRow
        icon="info"
        tint="blue"
        title="Report a problem"
        detail="If a reply was wrong or upsetting, tell us. Tap 👎 on the reply first, so you can point to it."
        href={REPORT_URL}
        outside
      />
    </Section>
  );
}
