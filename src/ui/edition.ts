import { fixFlavor } from '#shared/edition.ts';

declare const __QX_FLAVOR__: string;

// The page is built for one edition. Its entry imports this first, so that no module sees another one.
fixFlavor(__QX_FLAVOR__);
