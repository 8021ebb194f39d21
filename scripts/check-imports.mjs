// Checks who may import whom (ARCHITECTURE.md tells why). esbuild reads the import graph, so that imports
// of types, which vanish from the program, count for nothing.
import { readdirSync } from 'node:fs';
import { isBuiltin } from 'node:module';
import { build } from 'esbuild';

/** Each row: the folder, the only own folders its modules may import, or those they may never import. */
const RULES = [
  { from: 'shared', only: ['shared'] },
  { from: 'kit', only: ['kit', 'shared'] },
  { from: 'platform', only: ['platform', 'kit', 'shared'] },
  { from: 'ui', never: ['platform'] },
  { from: '*', never: ['shell', 'ui'] },
];

/** Nothing that these folders reach, over any number of steps, may lead to Node. */
const WITHOUT_NODE = ['shared', 'ui'];

const folderOf = (path) => path.split('/')[1];

const files = readdirSync('src', { recursive: true })
  .map((path) => `src/${path.replaceAll('\\', '/')}`)
  .filter((path) => /\.tsx?$/.test(path) && !/\.test\.tsx?$|\.d\.ts$/.test(path));
const { metafile } = await build({
  entryPoints: files,
  bundle: true,
  packages: 'external',
  platform: 'node',
  format: 'esm',
  outdir: 'unused',
  write: false,
  metafile: true,
  logLevel: 'error',
  loader: { '.css': 'empty', '.svg': 'empty', '.html': 'text', '.otf': 'empty', '.wasm': 'empty' },
  external: ['*?url', '*?worker', '*?raw'],
});

const imports = new Map(
  Object.entries(metafile.inputs).map(([path, input]) => [path, input.imports.map((entry) => entry.path)]),
);
const problems = [];

for (const [path, targets] of imports) {
  const folder = folderOf(path);
  for (const target of targets.filter((name) => imports.has(name) && name.startsWith('src/'))) {
    const other = folderOf(target);
    const broken = RULES.some(
      ({ from, only, never }) =>
        (from === folder || (from === '*' && !never?.includes(folder))) &&
        (only ? !only.includes(other) : never.includes(other)),
    );
    if (broken) problems.push(`${path} may not import ${target}`);
  }
}

/** The shortest way from a module to one that passes the test, or null. */
function wayTo(start, passes) {
  const ways = [[start]];
  const seen = new Set([start]);
  for (const way of ways) {
    for (const next of imports.get(way.at(-1)) ?? []) {
      if (passes(next)) return [...way, next];
      if (seen.has(next)) continue;
      seen.add(next);
      ways.push([...way, next]);
    }
  }
  return null;
}

const reported = new Set();
for (const path of imports.keys()) {
  if (WITHOUT_NODE.includes(folderOf(path))) {
    const way = wayTo(path, isBuiltin);
    if (way) problems.push(`the page reaches Node: ${way.join(' → ')}`);
  }
  const circle = reported.has(path) ? null : wayTo(path, (name) => name === path);
  if (circle) {
    for (const member of circle) reported.add(member);
    problems.push(`a circle of imports: ${circle.join(' → ')}`);
  }
}

for (const problem of problems) console.error(problem);
console.log(`import rules: ${imports.size} modules, ${problems.length} problems`);
process.exit(problems.length > 0 ? 1 : 0);
