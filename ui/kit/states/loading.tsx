import './loading.css';

/** Stands in the middle of what isn't here yet. */
export function Loading() {
  return (
    <div className="loading">
      <Spinner />
    </div>
  );
}

export function Spinner({ label = 'Loading' }: { label?: string }) {
  return <span className="spinner" role="progressbar" aria-label={label} />;
}
