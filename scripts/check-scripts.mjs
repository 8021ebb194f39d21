// Checks that the scripts still find the modules and exports that they load with `loadAppModules`. Most scripts run so
// rarely that nobody would notice a renamed one.
import { readdirSync, readFileSync } from 'node:fs';
import { basename, posix } from 'node:path';
import { cwd } from 'node:process';
import { bundle } from './bundle.mjs';

const EXPORT = /export\s+(?:\*|\{[^}]*\})\s+from\s+'\.[^'$]+'/g;

const lists = new Map(
  readdirSync('scripts', { recursive: true })
    .map((path) => posix.join('scripts', path.replaceAll('\\', '/')))
    .filter((path) => path.endsWith('.mjs') && basename(path) !== 'app-modules.mjs')
    .map((path) => [path, readFileSync(path, 'utf8')])
    .filter(([, code]) => code.includes('loadAppModules('))
    .map(([path, code]) => [path, (code.match(EXPORT) ?? []).join('\n')]),
);

const listsAsModules = {
  name: 'lists',
  setup({ onResolve, onLoad }) {
    onResolve({ filter: /^list:/ }, ({ path }) => ({ path: path.slice('list:'.length), namespace: 'list' }));
    onLoad({ filter: /./, namespace: 'list' }, ({ path }) => ({
      contents: lists.get(path),
      resolveDir: cwd(),
    }));
  },
};

await bundle({
  entryPoints: [...lists.keys()].map((path) => `list:${path}`),
  outdir: 'unused',
  plugins: [listsAsModules],
});
console.log(`modules of scripts: ${lists.size} lists, 0 problems`);
