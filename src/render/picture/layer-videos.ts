import { join } from 'node:path';
import { runProcess } from '#kit/process/run-process.ts';
import type { MediaProbe } from '#media/ffmpeg/media-probe.ts';
import { toDrawingColours, toSeeThroughColours } from '#media/ffmpeg/picture-colours.ts';
import type { ResolveMediaBinary } from '#media/media-binaries.ts';
import type { Layer } from '#shared/project/project-types.ts';
import type { LayerVideo } from '#shared/render/render-types.ts';

interface LayerVideoServices {
  probe: Pick<MediaProbe, 'plainPicture' | 'seeThrough' | 'sourceColours' | 'sourceTurn'>;
  resolveMediaBinary: ResolveMediaBinary;
}

const WITH_ALPHA = ['-fps_mode', 'passthrough', '-c:v', 'ffv1', '-pix_fmt', 'bgra'];

/**
 * Prepares the videos of layers, by path. ffmpeg handles rotation and transparency automatically for its inputs, but
 * not for videos read inside a graph.
 */
export async function prepareLayerVideos(
  layers: readonly Layer[] | null,
  { probe, resolveMediaBinary }: LayerVideoServices,
  tempDir: string,
): Promise<Record<string, LayerVideo>> {
  const shown = (layers ?? []).filter((layer) => layer.kind === 'video');

  /**
   * Copies a transparent video to a format that a graph can read, because a graph can't choose its decoder. Without the
   * copy, the video would be opaque.
   */
  async function copyWithAlpha(path: string, decoder: string, copy: string): Promise<string | undefined> {
    const decode = (args: readonly string[]) =>
      runProcess(resolveMediaBinary('ffmpeg'), ['-y', '-c:v', decoder, '-i', path, '-map', '0:v:0', ...args]);
    const ends = shown.map((layer) => (layer.path === path ? (layer.start ?? 0) + layer.to - layer.from : 0));
    try {
      // Browsers mark all their recordings as transparent, so the first frame is checked.
      const { stderr } = await decode(['-frames:v', '1', '-f', 'null', '-']);
      if (!/ Video: .* yuva/.test(stderr)) return undefined;
      await decode(['-t', `${Math.max(...ends) + 1}`, ...WITH_ALPHA, copy]);
      return copy;
    } catch {
      return undefined;
    }
  }

  const videos = [...new Set(shown.map(({ path }) => path))].map(async (path, index) => {
    const file = join(tempDir, `layer-${index}`);
    const seeThrough = await probe.seeThrough(path);
    const decoder = seeThrough?.decoder;
    const copy = decoder ? await copyWithAlpha(path, decoder, `${file}.mkv`) : undefined;
    const staysSeeThrough = seeThrough && (copy || !decoder);
    const colours = staysSeeThrough
      ? await toSeeThroughColours(probe.sourceColours(path))
      : await toDrawingColours(probe.sourceColours(path), `${file}.cube`);
    const [plain, turn] = [await probe.plainPicture(path), await probe.sourceTurn(path)];
    return [path, { plain, turn, colours, copy }] as const;
  });
  return Object.fromEntries(await Promise.all(videos));
}
