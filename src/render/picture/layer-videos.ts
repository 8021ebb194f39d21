import { join } from 'node:path';
import type { MediaProbe } from '#media/ffmpeg/media-probe.ts';
import { toDrawingColours } from '#media/ffmpeg/picture-colours.ts';
import type { Layer } from '#shared/project/project-types.ts';
import type { LayerVideo } from '#shared/render/render-types.ts';

/** What a graph has to do itself with the videos of layers, which ffmpeg would do for its inputs. By path. */
export async function prepareLayerVideos(
  layers: readonly Layer[] | null,
  probe: Pick<MediaProbe, 'plainPicture' | 'sourceColours' | 'sourceTurn'>,
  tempDir: string,
): Promise<Record<string, LayerVideo>> {
  const paths = new Set(layers?.flatMap((layer) => (layer.kind === 'video' ? [layer.path] : [])));
  const videos = [...paths].map(async (path, index) => {
    const colours = await toDrawingColours(probe.sourceColours(path), join(tempDir, `layer-${index}.cube`));
    return [
      path,
      { plain: await probe.plainPicture(path), turn: await probe.sourceTurn(path), colours },
    ] as const;
  });
  return Object.fromEntries(await Promise.all(videos));
}
