import { fixFlavor } from '#shared/edition.ts';

declare const __QX_FLAVOR__: string;

// The page's entry imports this first, so that no module sees another edition. A checkout's core runs as either, and
// the page follows it.
fixFlavor(globalThis.qxDesktop?.church ? 'church' : __QX_FLAVOR__);
