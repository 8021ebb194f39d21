// Reads single files from the packages of the font catalogue.
import { execFile } from 'node:child_process';
import { promisify } from 'node:util';
import { scratchArchive } from './scratch-package.mjs';

const run = promisify(execFile);
const archiveOf = ({ pkg, ref }) => scratchArchive(pkg, ref);

export async function filesOfPackage(source) {
  const { stdout } = await run('tar', ['tzf', await archiveOf(source)]);
  // Paths lose the leading `package/` here, and `readFromPackage` adds it again.
  return stdout.split('\n').map((path) => path.replace(/^package\//, ''));
}

export async function readFromPackage(source) {
  const args = ['xzOf', await archiveOf(source), `package/${source.path}`];
  // A font has to arrive as bytes, since decoding it as text would damage it. The limit of 64 MiB
  // replaces Node's default, which is too small for large fonts.
  return (await run('tar', args, { encoding: 'buffer', maxBuffer: 2 ** 26 })).stdout;
}
