// Checks that the core registers a handler for each request of the page. The compiler can't tell, since handlers are
// registered while the application starts.
import { readdirSync, readFileSync } from 'node:fs';
import { exit } from 'node:process';
import { loadAppModules } from './app-modules.mjs';

const { REQUEST_LOSSES } = await loadAppModules(
  `export { REQUEST_LOSSES } from './src/bridge/bridge-table.ts';`,
);
const files = readdirSync('src', { recursive: true }).filter(
  (path) => /\.ts$/.test(path) && !/^ui\b|\.test\.ts$/.test(path),
);
/** The texts that stand first in a call: `handle('qx:shorts:speed', …)`. */
const named = new Set(
  files.flatMap((path) =>
    [...readFileSync(`src/${path}`, 'utf8').matchAll(/\(\s*'([\w:-]+)',/g)].map(([, text]) => text),
  ),
);
const missing = [...REQUEST_LOSSES.keys()].filter((channel) => !named.has(channel));

for (const channel of missing) console.error(`no handler in the core: ${channel}`);
console.log(`requests: ${REQUEST_LOSSES.size}, ${missing.length} without a handler`);
exit(missing.length > 0 ? 1 : 0);
