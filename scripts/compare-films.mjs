// Makes random clips, and reports where their films aren't what the stage shows.
//   node scripts/compare-films.mjs [--first=1] [--count=1000] [--sounds=0] [--films=0] [--at-once=3]
// All clips are compared by the document and by single pictures, the first of them (`sounds`) by their whole sound, and
// the first of them (`films`) by each frame of whole films, made in one piece and in parts. A clip's number always gives
// the same clip. For the first differences, the fewest settings are told that still show them.
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { argv, chdir, stderr } from 'node:process';
import { fileURLToPath } from 'node:url';
import { loadAppModules } from './app-modules.mjs';

/** How many clips one ffmpeg draws together. */
const GROUP = 20;
const EXPLAINED = 5;

const option = (name, otherwise) =>
  Number(argv.find((each) => each.startsWith(`--${name}=`))?.split('=')[1] ?? otherwise);
const [first, count] = [option('first', 1), option('count', 1000)];

chdir(fileURLToPath(new URL('..', import.meta.url)));
const app = await loadAppModules(`
  export * from './test/films/any-clip.ts';
  export * from './test/films/fewest-settings.ts';
  export * from './test/films/film-frames.ts';
  export * from './test/films/film-sound.ts';
  export * from './test/films/film-world.ts';
  export * from './test/films/stage-and-film.ts';
`);
const folder = mkdtempSync(join(tmpdir(), 'compare-films-'));

/** Hands the numbers in groups to `compare`, which returns the differences of each. */
async function compareAll(what, amount, group, compare) {
  const end = first + amount;
  const differing = [];
  let next = first;
  const work = async () => {
    while (next < end) {
      const numbers = Array.from({ length: Math.min(group, end - next) }, () => next++);
      for (const [at, differences] of (await compare(numbers)).entries()) {
        if (differences.length === 0) continue;
        differing.push(numbers[at]);
        console.log(`\n${what} ${numbers[at]}\n  ${differences.join('\n  ')}`);
      }
      stderr.write(`\r${next - first} of ${amount} `);
    }
  };
  await Promise.all(Array.from({ length: option('at-once', 3) }, work));
  console.log(`\n${differing.length} of ${amount} ${what}s differ`);
  return differing;
}

const failed = (error) => [`failed: ${String(error.stderr || error.message).slice(0, 600)}`];

try {
  const world = await app.createFilmWorld(folder);
  const caseOf = (number) => ({
    project: app.clipNumber(world.media, number),
    moment: app.momentNumber(number),
  });
  const compareOne = async (one) =>
    (await app.stageDifferences(world, [one]).catch((error) => [failed(error)]))[0];
  const differing = await compareAll('clip', count, GROUP, async (numbers) => {
    const cases = numbers.map(caseOf);
    // A clip that can't be drawn stops the others of its group.
    return app.stageDifferences(world, cases).catch(async () => {
      const found = [];
      for (const one of cases) found.push(await compareOne(one));
      return found;
    });
  });
  for (const number of differing.slice(0, EXPLAINED)) {
    const { project, moment } = caseOf(number);
    const differs = async (simpler) => (await compareOne({ project: simpler, moment })).length > 0;
    const simplest = await app.fewestSettings(project, differs);
    console.log(`\nclip ${number} at its simplest: ${app.clipSettings(simplest)}`);
  }
  await compareAll('sound', option('sounds', 0), 1, async ([number]) => {
    const project = app.clipNumber(world.media, number);
    const found = await app.soundDifferences(world, project).catch(failed);
    return [found.length > 0 ? [...found, app.clipSettings(project)] : found];
  });
  await compareAll('film', option('films', 0), 1, async ([number]) => {
    const project = app.clipNumber(world.media, number, 'long');
    const found = await app.filmDifferences(world, project, `film-${number}`).catch(failed);
    return [found.length > 0 ? [...found, app.clipSettings(project)] : found];
  });
} finally {
  rmSync(folder, { recursive: true, force: true });
}
