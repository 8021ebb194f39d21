import { execFileSync } from 'node:child_process';
import { mkdirSync, statSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { MASK_VERSION, type PersonMaskMeta } from '../masks/person-mask.ts';

type DiscMask = Omit<PersonMaskMeta, 'version' | 'bytes'>;

/**
 * Writes a mask whose person is a disc with half the picture's height. `centre` is its x as an expression of the frame
 * number `N`.
 */
export function writeDiscMask(dir: string, mask: DiscMask, centre: string): void {
  const { width, height, frames } = mask;
  const path = join(dir, 'disc.pngs');
  const disc = `color=s=${width}x${height},format=gray,geq='255*lt(hypot(X-(${centre}),Y-H/2),H/4)'`;
  mkdirSync(dir, { recursive: true });
  execFileSync('ffmpeg', [
    ...['-v', 'error', '-y', '-f', 'lavfi', '-i', disc],
    ...['-frames:v', String(frames), '-c:v', 'png', '-f', 'image2pipe', path],
  ]);
  const head: PersonMaskMeta = { ...mask, version: MASK_VERSION, bytes: statSync(path).size };
  writeFileSync(join(dir, 'disc.json'), JSON.stringify(head));
}
