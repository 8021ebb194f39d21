// Packages that only the scripts for making assets need. They aren't dependencies of the project, but are downloaded to
// a temporary folder when a script first uses them.
import { execFile } from 'node:child_process';
import { existsSync } from 'node:fs';
import { mkdir, mkdtemp, rename } from 'node:fs/promises';
import { join, resolve } from 'node:path';
import { promisify } from 'node:util';

const run = promisify(execFile);
const SCRATCH = resolve('.cache/packages');

const stemOf = (name, version) => join(SCRATCH, `${name.replace('@', '').replace('/', '-')}-${version}`);

export async function scratchArchive(name, version) {
  const archive = `${stemOf(name, version)}.tgz`;
  await mkdir(SCRATCH, { recursive: true });
  if (!existsSync(archive))
    await run('npm', ['pack', '--silent', '--ignore-scripts', `${name}@${version}`], { cwd: SCRATCH });
  return archive;
}

/** Returns the folder with the package's files. */
export async function scratchPackage(name, version) {
  const folder = stemOf(name, version);
  if (existsSync(folder)) return folder;
  const archive = await scratchArchive(name, version);
  const cwd = await mkdtemp(`${folder}-`);
  await run('tar', ['xzf', archive, '--strip-components=1'], { cwd });
  await rename(cwd, folder);
  return folder;
}
