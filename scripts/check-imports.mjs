// Checks who may import whom (ARCHITECTURE.md tells why). esbuild reads the import graph, so that imports
// of types, which vanish from the program, count for nothing.
import { readdirSync, readFileSync } from 'node:fs';
import { isBuiltin } from 'node:module';
import { posix } from 'node:path';
import { bundle } from './bundle.mjs';

/**
 * The order of the folders. A folder may import values only from folders before it. Folders that aren't listed come
 * next, and may import each other without forming a circle. `shell` and `ui` come last, and never import each other.
 */
const ORDER =
  `shared kit platform bridge server diagnostics geometry timing media ass audio vision captions motion
  layers subtitles render projects transcribe editing exports`.split(/\s+/);
const TOP_FOLDERS = ['shell', 'ui'];

/** The order of the folders inside the page. Its entry files come last. */
const PAGE_ORDER = ['kit', 'account', 'places', 'editor', 'features'];

/** These folders must not import Node's modules, not even indirectly. */
const WITHOUT_NODE = ['shared', 'editing', 'ui'];

const folderOf = (path) => path.split('/')[1];
const rankIn = (order, name) => (order.includes(name) ? order.indexOf(name) : order.length);

function mayImport(path, target) {
  const [folder, other] = [folderOf(path), folderOf(target)];
  if (folder === 'ui' && other === 'ui') {
    const [from, to] = [path, target].map((each) => rankIn(PAGE_ORDER, each.split('/')[2]));
    return to <= from;
  }
  if (folder === other) return true;
  if (TOP_FOLDERS.includes(other) || (folder === 'ui' && other === 'platform')) return false;
  return rankIn(ORDER, other) <= rankIn(ORDER, folder);
}

/**
 * Returns the unit of code that a file belongs to: a feature of the page, or a top folder. Units must not import each
 * other in a circle.
 */
const roomOf = (path) => /^src\/(ui\/features\/[^/]+|ui\/[^/]+|[^/]+)/.exec(path)[1];

const files = readdirSync('src', { recursive: true })
  .map((path) => `src/${path.replaceAll('\\', '/')}`)
  .filter((path) => /\.tsx?$/.test(path) && !/\.test\.tsx?$|\.d\.ts$/.test(path));
const { metafile } = await bundle({
  // A single entry that imports every file. A bundle for each file would take gigabytes.
  stdin: { contents: files.map((path) => `import './${path}';`).join('\n'), resolveDir: '.' },
  outfile: 'unused/all.js',
  metafile: true,
  loader: { '.css': 'empty', '.svg': 'empty', '.html': 'text', '.otf': 'empty', '.wasm': 'empty' },
  external: ['*?url', '*?worker', '*?raw'],
});

/** Returns the modules that a file imports with `import.meta.glob`, which esbuild doesn't follow. */
function globbed(path) {
  if (!files.includes(path)) return [];
  return [...readFileSync(path, 'utf8').matchAll(/import\.meta\.glob(?:<.*?>)?\(\s*'([^']+)'/g)].flatMap(
    ([, glob]) => {
      const pattern = posix.join(posix.dirname(path), glob).replaceAll('.', '\\.').replaceAll('*', '[^/]*');
      return files.filter((file) => new RegExp(`^${pattern}$`).test(file));
    },
  );
}

const imports = new Map(
  Object.entries(metafile.inputs)
    .filter(([path]) => path !== '<stdin>')
    .map(([path, input]) => [path, [...input.imports.map((entry) => entry.path), ...globbed(path)]]),
);
const problems = [];

for (const path of files.filter((name) => name.endsWith('.feature.ts'))) {
  if (!imports.get('src/ui/all-features.ts').includes(path)) problems.push(`the page doesn't find ${path}`);
}

const roomImports = new Map();

for (const [path, targets] of imports) {
  for (const target of targets.filter((name) => imports.has(name) && /^src\/.+\.tsx?$/.test(name))) {
    const [room, other] = [roomOf(path), roomOf(target)];
    if (!mayImport(path, target)) problems.push(`${path} may not import ${target}`);
    else if (room !== other) roomImports.set(room, (roomImports.get(room) ?? new Set()).add(other));
  }
}

/** Returns the shortest path in a graph from a start to a node that passes the test, or null. */
function wayTo(graph, start, passes) {
  const ways = [[start]];
  const seen = new Set([start]);
  for (const way of ways) {
    for (const next of graph.get(way.at(-1)) ?? []) {
      if (passes(next)) return [...way, next];
      if (seen.has(next)) continue;
      seen.add(next);
      ways.push([...way, next]);
    }
  }
  return null;
}

function reportCircles(graph, of) {
  const reported = new Set();
  for (const start of graph.keys()) {
    const circle = reported.has(start) ? null : wayTo(graph, start, (name) => name === start);
    if (!circle) continue;
    for (const member of circle) reported.add(member);
    problems.push(`a circle of ${of}: ${circle.join(' → ')}`);
  }
}

for (const path of imports.keys()) {
  const way = WITHOUT_NODE.includes(folderOf(path)) && wayTo(imports, path, isBuiltin);
  if (way) problems.push(`the page reaches Node: ${way.join(' → ')}`);
}
reportCircles(imports, 'imports');
reportCircles(roomImports, 'folders');

for (const problem of problems) console.error(problem);
console.log(`import rules: ${imports.size} modules, ${problems.length} problems`);
process.exit(problems.length > 0 ? 1 : 0);
