import { asRecord } from '../record.ts';
import { fnv1aKey } from '../text-key.ts';
import { buildPayload } from './build-payload.ts';
import type { Project } from './project-types.ts';

/** Saving and opening a project may put a record's fields in another order. */
function withSortedFields(_name: string, value: unknown): unknown {
  const record = asRecord(value);
  return record ? Object.fromEntries(Object.entries(record).sort(([a], [b]) => (a < b ? -1 : 1))) : value;
}

/** Eight hex digits that change when the clip's film would; null for a clip that can't be rendered. */
export function clipDigest(project: Project, clipId: string): string | null {
  const payload = buildPayload(project, clipId);
  if (!payload) return null;
  // The source is the same video wherever its copy lies.
  return fnv1aKey(JSON.stringify({ ...payload, videoPath: '' }, withSortedFields));
}
