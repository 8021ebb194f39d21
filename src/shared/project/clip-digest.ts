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
  const { version, scratch } = project.source!;
  // Earlier versions of the application noted only the new pictures of a made film. Their digests must stay the same.
  const swaps = (scratch?.scenes ?? []).flatMap(({ image, motion }, scene) =>
    image ? { scene, image, motion } : [],
  );
  const source = version ? { version } : swaps.length > 0 && { swaps };
  // The path is left out, because the source is the same video wherever its file lies.
  return fnv1aKey(JSON.stringify({ ...payload, videoPath: '', ...source }, withSortedFields));
}

/** Whether a film shows an earlier state of its clip. `now` is the clip's digest, if the clip still exists. */
export const isOutdated = ({ digest }: { digest: string | null }, now: string | null | undefined): boolean =>
  Boolean(digest && now) && digest !== now;
