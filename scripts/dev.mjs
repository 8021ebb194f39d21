// npm run dev: the application on the page's sources. A saved file of the page shows at once; the core needs a new start.
import { env } from 'node:process';
import { setUp } from './setup.mjs';

await setUp();
// Imported only now, since the set-up installs this package.
const { createServer } = await import('vite');
const server = await createServer();
await server.listen();
[env.QX_UI_DEV_SERVER_URL] = server.resolvedUrls.local;
await import('./start.mjs');
