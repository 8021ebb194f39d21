import type { PageTransport } from '#platform/types.ts';
import { createPageBridge } from './page-bridge.ts';

// The build turns this module into a plain script that runs before the page's own scripts. The desktop layer defines
// the constant `transport` for it, which no other script can see.
declare const transport: PageTransport;

Object.defineProperty(globalThis, 'qxDesktop', { value: createPageBridge(transport), enumerable: true });
