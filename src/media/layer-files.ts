/** Checks whether ffmpeg can read a layer's file. An unreadable file would stop the whole film, not just its layer. */
import { stat } from 'node:fs/promises';
import { runProcess } from '#kit/process/run-process.ts';
import { RecentMap } from '#kit/recent-map.ts';
import type { ImageLayer, VideoLayer } from '#shared/project/project-types.ts';
import type { ResolveMediaBinary } from './media-binaries.ts';

type LayerFile = Pick<ImageLayer, 'kind' | 'path' | 'animated'> | Pick<VideoLayer, 'kind' | 'path'>;
export type CanDrawLayerFile = (layer: LayerFile) => Promise<boolean>;

const KEPT_ANSWERS = 500;
/** A truncated picture counts as an error, although its first rows could be shown. */
const STRICTLY = ['-xerror', '-err_detect', 'explode'];
const FIRST = ['-frames:v', '1'];
const UNDECODED = ['-c', 'copy'];

/** Each file is tested once, until it changes. */
export function createLayerFileCheck(resolveMediaBinary: ResolveMediaBinary): CanDrawLayerFile {
  const known = new RecentMap<string, Promise<boolean>>(KEPT_ANSWERS);

  /** Rejects when ffmpeg fails. */
  async function findsPictures(path: string, before: string[], after: string[]): Promise<boolean> {
    const { stdout } = await runProcess(resolveMediaBinary('ffmpeg'), [
      ...['-nostdin', '-v', 'error', ...before, '-i', path],
      ...['-map', '0:v:0', ...after, '-f', 'framecrc', '-'],
    ]);
    return /^0,/m.test(stdout);
  }

  async function decodes(layer: LayerFile): Promise<boolean> {
    const { path } = layer;
    if (layer.kind === 'image') {
      return layer.animated
        ? findsPictures(path, [...STRICTLY, '-f', 'apng'], [])
        : findsPictures(path, STRICTLY, FIRST);
    }
    // A filter graph stops silently where a video is truncated, and the film would end there. Reading the video's end
    // usually shows this.
    const isWhole =
      (await findsPictures(path, ['-xerror', '-sseof', '-2'], UNDECODED)) ||
      (await findsPictures(path, ['-xerror'], UNDECODED));
    return isWhole && findsPictures(path, [], FIRST);
  }

  return async (layer) => {
    const file = await stat(layer.path).catch(() => null);
    if (!file) return false;
    const key = JSON.stringify([layer.path, layer.kind, 'animated' in layer, file.size, file.mtimeMs]);
    const answer = known.get(key) ?? decodes(layer);
    known.set(key, answer);
    // ffmpeg may also fail for reasons unrelated to the file, so a failure isn't remembered.
    return answer.catch(() => {
      known.delete(key);
      return false;
    });
  };
}
