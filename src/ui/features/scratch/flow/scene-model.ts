import type { AiFeatures } from '#ai/create/ai-features.ts';
import { isChurch } from '#shared/edition.ts';

/** The only length that a scene's video is asked for in. */
const VIDEO_OPTION = '5s';

/** The server's first model that makes a scene's video: from a picture, or from words alone. */
export function sceneModelOf(features: AiFeatures | null, from?: 'image'): string | undefined {
  const models = features?.on.includes('video') && !isChurch() ? features.video?.models : undefined;
  return models?.find((model) => model.from === from && model.options.includes(VIDEO_OPTION))?.id;
}
