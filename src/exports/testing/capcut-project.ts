import { mkdirSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';

export const EMPTY_SEED = {
  id: 'T1',
  platform: { app_source: 'cc', app_version: '6.1.0' },
  materials: { audios: [{ id: 'kept' }] },
  tracks: [{ id: 'V', type: 'video', segments: [], name: 'kept' }],
  canvas_config: { width: 1920, height: 1080, background: null },
  unknown: 1,
};

/**
 * Writes a CapCut project for tests, in either layout. Returns its files: those with the content, the main one first,
 * and then the meta file.
 */
export function makeCapcutProject(
  root: string,
  folder: string,
  { body = JSON.stringify(EMPTY_SEED), timelines = false, modified = 1.7e15 } = {},
): string[] {
  const bodies = timelines
    ? ['Timelines/T1/draft_info.json', 'draft_info.json']
    : ['draft_info.json', 'draft_content.json'];
  const meta = `\ufeff${JSON.stringify({ draft_name: folder, tm_draft_modified: modified })}`;
  return [...bodies, 'draft_meta_info.json'].map((name) => {
    const path = join(root, folder, name);
    mkdirSync(dirname(path), { recursive: true });
    writeFileSync(path, bodies.includes(name) ? body : meta);
    return path;
  });
}
