import { writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { CaptionRenderOptions, RenderCandidate } from '#shared/render/caption-types.ts';
import type { AssDocument } from './ass-document.ts';
import type { DocumentServices } from './context.ts';

export type BuildAssDocument = (
  candidate: Partial<RenderCandidate>,
  /** The body's length. Without it the candidate's own times are used. */
  durationOverride: number | null | undefined,
  layout: string,
  options: CaptionRenderOptions,
) => Promise<AssDocument>;

export type WriteAssSubtitles = (
  /** The temporary folder of this request. */
  tempDir: string,
  ...clip: Parameters<BuildAssDocument>
) => Promise<string | null>;

export function createAssBuilder(services: DocumentServices): BuildAssDocument {
  return async (...clip) => {
    // Loaded only when needed: together with all motion graphics and effects it is a quarter of the core's code, and
    // the start doesn't use it.
    const { buildAssDocument } = await import('./ass-document.ts');
    return buildAssDocument(...clip, services);
  };
}

/**
 * Writes the subtitle document of a clip to a file, and one more for each blend mode of its effect layers. Returns the
 * path of the first, or null when there is nothing to draw.
 */
export function createAssWriter(build: BuildAssDocument): WriteAssSubtitles {
  return async (tempDir, ...clip) => {
    const { text, blendFiles } = await build(...clip);
    for (const file of blendFiles) await writeFile(join(tempDir, file.name), file.text);
    if (text === null) return null;
    const path = join(tempDir, 'captions.ass');
    await writeFile(path, text);
    return path;
  };
}
