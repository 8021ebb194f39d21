import type { PageTransport } from '#platform/types.ts';
import { createPageBridge } from './page-bridge.ts';

// The build makes one plain script of this module. It runs before the page's own scripts, and the desktop layer
// puts the constant into its scope; nothing else in the page sees it.
declare const transport: PageTransport;

Object.defineProperty(globalThis, 'qxDesktop', { value: createPageBridge(transport), enumerable: true });
