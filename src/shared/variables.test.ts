/*
 * Builds the page of variables from `VARIABLES` and compares it with the stored document, then
 * compares the list with the names found in the sources. The last test covers what `readVariables`
 * leaves out.
 */
import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { readVariables, VARIABLES } from './variables.ts';

/**
 * `satisfies` makes a new group without a title fail to compile.
 */
const TITLES = {
  anywhere: 'In every run',
  checkout: 'Only in a checkout',
  build: 'While a build is made',
  tests: 'For tests',
} satisfies Record<keyof typeof VARIABLES, string>;

const sections = Object.entries(TITLES).map(([group, title]) => {
  const rows = Object.entries(VARIABLES[group as keyof typeof VARIABLES]);
  const lines = rows.map(([name, does]) => `| \`${name}\` | ${does} |`);
  return [`## ${title}`, '', '| variable | does |', '|---|---|', ...lines, ''].join('\n');
});

test('the document lists every variable, and the list holds those that are used', async () => {
  const page = `# Variables\n\nWhat \`src/shared/variables.ts\` lists.\n\n${sections.join('\n')}`;
  await expect(page).toMatchFileSnapshot('../../docs/variables.md');

  // These folders are resolved against the working directory, so the tests must start at the root
  // of the repository.
  const files = ['src', 'scripts', 'test'].flatMap((root) =>
    readdirSync(root, { recursive: true, encoding: 'utf8' }).map((name) => join(root, name)),
  );
  const used = files
    .filter((path) => /\.(tsx?|mjs|py)$/.test(path) && !/variables(\.test)?\.ts$/.test(path))
    .flatMap((path) => readFileSync(path, 'utf8').match(/\bQX_[A-Z][A-Z_]+\b/g) ?? []);
  const listed = Object.values(VARIABLES).flatMap((group) => Object.keys(group));
  // Only `used` loses its duplicates, so a name listed in two groups fails here too.
  expect([...new Set(used)].sort()).toEqual(listed.sort());
});

test('a package reads nothing that is meant for a checkout', () => {
  const env = { QX_SERVER_URL: 'a', QX_DEV_MODELS: 'b', PATH: 'c' };
  expect(readVariables(env, false)).toMatchObject({ QX_SERVER_URL: 'a', QX_DEV_MODELS: 'b' });
  expect(Object.values(readVariables(env, true)).filter(Boolean)).toEqual(['a']);
});
