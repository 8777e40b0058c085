import type { ComponentProps } from 'react';

/** Says what failed, where it failed; a screen reader says it at once. Without words it draws nothing. */
export function ErrorLine({ children, ...attributes }: Omit<ComponentProps<'p'>, 'className'>) {
  if (!children) return null;
  return (
    <p className="error" role="alert" {...attributes}>
      {children}
    </p>
  );
}
