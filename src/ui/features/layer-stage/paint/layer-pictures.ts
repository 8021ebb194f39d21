// Provides the current picture of a picture or video layer. Only files of layers near the playhead stay open.
import { createMediaProtocolUrl } from '#bridge/media-url.ts';
import { mediaSrc } from '#shared/media-src.ts';
import { apngFrameAt } from '#shared/project/layers/animated-picture.ts';
import type { ImageLayer, Layer, VideoLayer } from '#shared/project/project-types.ts';
import type { Size } from '#shared/render/render-types.ts';
import { createSideVideo } from '#ui/features/stage/beside/side-video.ts';
import { createCoreStills } from '#ui/kit/films/core-stills.ts';
import { createApngFrameCache } from './apng-frames.ts';

const STILL_PIXELS = 1280;
/** Times in files are rounded, so a picture that begins slightly after a frame still belongs to it. */
const EARLY_SECONDS = 0.001;

export interface LayerPicture extends Size {
  image: CanvasImageSource;
}

interface Reader<Kind> {
  /** `since`: seconds since the layer appeared. `pace`: its playback speed; undefined while paused. */
  at(layer: Kind, since: number, pace?: number): LayerPicture | null;
  end?(): void;
}

function openImage(src: string, onPicture: () => void): Reader<ImageLayer> {
  const image = Object.assign(new Image(), { onload: onPicture, src });
  return {
    at: () =>
      image.complete && image.naturalWidth > 0
        ? { image, width: image.naturalWidth, height: image.naturalHeight }
        : null,
  };
}

function openAnimated(src: string, onPicture: () => void): Reader<ImageLayer> {
  const frames = createApngFrameCache(onPicture);
  return {
    at({ animated }, since) {
      const image = frames.frameAt(src, apngFrameAt(since, animated!));
      return image && { image, width: image.displayWidth, height: image.displayHeight };
    },
    end: frames.dispose,
  };
}

function openVideo(url: string, onPicture: () => void): Reader<VideoLayer> {
  const side = createSideVideo(onPicture);
  /** While the video seeks, its previous picture is still shown. */
  let video: HTMLVideoElement | null = null;
  let still: ImageBitmap | null = null;
  const stills = createCoreStills((taken) => {
    still?.close();
    still = taken;
    onPicture();
  });
  let hasAsked = false;
  return {
    at({ start = 0 }, since, pace) {
      const second = start + since + EARLY_SECONDS;
      if (second >= side.duration()) {
        side.pause();
        return null;
      }
      if (!side.isUnplayable()) {
        video = side.follow(mediaSrc(url), second, pace) ?? video;
        return video && { image: video, width: video.videoWidth, height: video.videoHeight };
      }
      // During playback only one still is requested, because extracting stills is too slow to follow.
      if (pace === undefined || !hasAsked)
        stills.show({ url, at: Math.max(0, second - 2 * EARLY_SECONDS), mostPixels: STILL_PIXELS });
      hasAsked = true;
      return still && { image: still, width: still.width, height: still.height };
    },
    end() {
      side.release();
      stills.stop();
      still?.close();
    },
  };
}

type FileLayer = ImageLayer | VideoLayer;

export const hasFile = (layer: Layer): layer is FileLayer => layer.kind === 'image' || layer.kind === 'video';
const keyOf = (layer: FileLayer) => `${layer.id} ${'animated' in layer} ${layer.path}`;

export function createLayerPictures(onPicture: () => void) {
  const readers = new Map<string, Reader<FileLayer>>();

  const open = (layer: FileLayer): Reader<FileLayer> => {
    const url = createMediaProtocolUrl(layer.path);
    if (layer.kind === 'video') return openVideo(url, onPicture);
    return (layer.animated ? openAnimated : openImage)(mediaSrc(url), onPicture);
  };

  return {
    at(layer: FileLayer, since: number, pace?: number): LayerPicture | null {
      const reader = readers.get(keyOf(layer)) ?? open(layer);
      readers.set(keyOf(layer), reader);
      return reader.at(layer, since, pace);
    },
    keepOnly(layers: readonly FileLayer[]): void {
      const kept = new Set(layers.map(keyOf));
      for (const [key, reader] of readers) {
        if (kept.has(key)) continue;
        reader.end?.();
        readers.delete(key);
      }
    },
  };
}
