import './confidence-badge.css';

const confidenceLabel = (confidence: number): string => {
  if (confidence >= 3) return 'sure';
  return confidence === 2 ? 'seen a few times' : 'seen once';
};

/** How sure a vorl is of a lesson, from 1 to 3. */
export function ConfidenceBadge({ confidence }: { confidence: number }) {
  return (
    <span className={`learned-sure learned-sure-${confidence}`}>
      <span aria-hidden="true">
        <i />
        <i />
        <i />
      </span>
      {confidenceLabel(confidence)}
    </span>
  );
}
