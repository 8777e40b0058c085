import { bundle } from '../../project/bundle.ts';

/** The page tests see the page as it is now. */
export const setup = () => bundle('page', { quiet: true });
