// Brings the face model into the checkout. Without it the application fetches it when faces are first looked for.
import { createHash } from 'node:crypto';
import { existsSync, readFileSync, renameSync, writeFileSync } from 'node:fs';

const manifest = JSON.parse(
  readFileSync(new URL('../src/vision/detect/face-model.json', import.meta.url), 'utf8'),
);
export const FACE_MODEL = { ...manifest, place: `assets/face-model/${manifest.fileName}` };

/**
 * This file marks that a download was tried. It is tried once after each installation of the packages, so that a start
 * without a network doesn't wait every time.
 */
const TRIED = 'node_modules/.face-model-tried';

export async function fetchFaceModel() {
  const { url, sha256, place } = FACE_MODEL;
  if (existsSync(place) || existsSync(TRIED)) return;
  writeFileSync(TRIED, '');
  try {
    const response = await fetch(url, { signal: AbortSignal.timeout(10_000) });
    const bytes = Buffer.from(await response.arrayBuffer());
    if (createHash('sha256').update(bytes).digest('hex') !== sha256) throw new Error('it is another file');
    writeFileSync(`${place}.part`, bytes);
    renameSync(`${place}.part`, place);
  } catch (error) {
    console.error(`얼굴을 찾는 파일은 처음 쓸 때 받을게요 (${error.message})`);
  }
}
