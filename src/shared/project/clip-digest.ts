import { asRecord } from '../record.ts';
import { fnv1aKey } from '../text-key.ts';
import { buildPayload } from './build-payload.ts';
import type { Project } from './project-types.ts';

/** Sorts a record's fields by name, because saving and opening a project may change their order. */
function withSortedFields(_name: string, value: unknown): unknown {
  const record = asRecord(value);
  return record ? Object.fromEntries(Object.entries(record).sort(([a], [b]) => (a < b ? -1 : 1))) : value;
}

/**
 * Eight hex digits that change whenever the clip's film would look or sound different; null for a clip that can't be
 * rendered.
 */
export function clipDigest(project: Project, clipId: string): string | null {
  const payload = buildPayload(project, clipId);
  if (!payload) return null;
  const scenes = project.source?.scratch?.scenes ?? [];
  const swaps = scenes.flatMap(({ image, motion }, scene) => (image ? { scene, image, motion } : []));
  // The path is left out, because the source is the same video wherever its file lies. Only a made film gets another video
  // with each new picture. Without one, the digest is that of earlier versions.
  const shown = { ...payload, videoPath: '', ...(swaps.length > 0 && { swaps }) };
  return fnv1aKey(JSON.stringify(shown, withSortedFields));
}
