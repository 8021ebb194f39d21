// The packages that the font catalogue is read from. They are no dependencies: each is fetched to a scratch folder
// (FONT_PACKAGES_DIR, else one in the system's temporary folder) when a script first asks for it.
import { execFile } from 'node:child_process';
import { existsSync } from 'node:fs';
import { mkdir } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { promisify } from 'node:util';

const run = promisify(execFile);
const SCRATCH = process.env.FONT_PACKAGES_DIR ?? join(tmpdir(), 'font-packages');

async function archiveOf({ pkg, ref }) {
  const archive = join(SCRATCH, `${pkg.replace('@', '').replace('/', '-')}-${ref}.tgz`);
  await mkdir(SCRATCH, { recursive: true });
  if (!existsSync(archive)) await run('npm', ['pack', '--ignore-scripts', `${pkg}@${ref}`], { cwd: SCRATCH });
  return archive;
}

export async function filesOfPackage(source) {
  const { stdout } = await run('tar', ['tzf', await archiveOf(source)]);
  return stdout.split('\n').map((path) => path.replace(/^package\//, ''));
}

export async function readFromPackage(source) {
  const args = ['xzOf', await archiveOf(source), `package/${source.path}`];
  return (await run('tar', args, { encoding: 'buffer', maxBuffer: 2 ** 26 })).stdout;
}
