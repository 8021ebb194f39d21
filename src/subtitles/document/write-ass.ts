import { writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { CaptionRenderOptions, RenderCandidate } from '#shared/render/caption-types.ts';
import type { AssDocument } from './ass-document.ts';
import type { DocumentServices } from './context.ts';

export type BuildAssDocument = (
  candidate: Partial<RenderCandidate>,
  /** Length of the body; without it the candidate's own times count. */
  durationOverride: number | null | undefined,
  layout: string,
  options: CaptionRenderOptions,
) => Promise<AssDocument>;

export type WriteAssSubtitles = (
  /** The request's own folder. */
  tempDir: string,
  ...clip: Parameters<BuildAssDocument>
) => Promise<string | null>;

export function createAssBuilder(services: DocumentServices): BuildAssDocument {
  return async (...clip) => {
    // With every motion and effect behind it, it is a quarter of the core, and the start needs none of it.
    const { buildAssDocument } = await import('./ass-document.ts');
    return buildAssDocument(...clip, services);
  };
}

/**
 * Writes the subtitle document of a clip, and beside it one for each blend mode of its effect layers. Returns the
 * document's path, or null when there is nothing to draw.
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
