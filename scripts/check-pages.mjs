// Checks that the files and folders still exist which README.md, ARCHITECTURE.md and the pages in the folders name.
import { existsSync, readdirSync, readFileSync } from 'node:fs';
import { basename, posix } from 'node:path';
import { exit } from 'node:process';

const PATH = /`([\w.-]+(?:\/[\w.-]+)+)\/?`|\]\(([\w./-]+)/g;
/** In capitals stands what differs from case to case, such as `features/NAME`. */
const isExample = (path) => path.split('/').some((part) => /^[A-Z]+\b(?!\.md)/.test(part));

const pages = ['src', 'scripts'].flatMap((folder) =>
  readdirSync(folder, { recursive: true })
    .map((path) => posix.join(folder, path.replaceAll('\\', '/')))
    .filter((path) => basename(path) === 'README.md'),
);

/** A module is named without its ending. */
function exists(path) {
  const folder = posix.dirname(path);
  const isNamed = (name) => name === basename(path) || name.startsWith(`${basename(path)}.`);
  return existsSync(folder) && readdirSync(folder).some(isNamed);
}

const problems = ['README.md', 'ARCHITECTURE.md', ...pages].flatMap((page) =>
  [...readFileSync(page, 'utf8').matchAll(PATH)]
    .map(([, named, linked]) => named ?? linked)
    .filter((path) => !isExample(path))
    .filter((path) => ![posix.dirname(page), 'src', '.'].some((base) => exists(posix.join(base, path))))
    .map((path) => `${page} names ${path}, which doesn't exist`),
);

for (const problem of problems) console.error(problem);
console.log(`pages: ${pages.length + 2}, ${problems.length} problems`);
exit(problems.length > 0 ? 1 : 0);
