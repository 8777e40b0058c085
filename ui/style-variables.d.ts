import 'react';

declare module 'react' {
  /** Elements may set CSS variables. */
  interface CSSProperties {
    [variable: `--${string}`]: string | number | undefined;
  }
}
