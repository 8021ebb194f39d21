import type { AiFeatures } from '#ai/create/ai-features.ts';
import { isChurch } from '#shared/edition.ts';

/** The only length used for a scene's video. */
const VIDEO_OPTION = '5s';

/** Returns the server's first model that makes a scene's video, from a picture or from text alone. */
export function sceneModelOf(features: AiFeatures | null, from?: 'image'): string | undefined {
  const models = features?.on.includes('video') && !isChurch() ? features.video?.models : undefined;
  return models?.find((model) => model.from === from && model.options.includes(VIDEO_OPTION))?.id;
}
