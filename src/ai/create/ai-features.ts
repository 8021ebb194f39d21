import {
  AI_KINDS,
  AI_OPTIONS,
  type AiKind,
  IMAGE_ASPECTS,
  type ImageAspect,
  VIDEO_LOOKS,
  VIDEO_NEW_OPTIONS,
  type VideoLook,
} from '#shared/ai-kinds.ts';
import { asRecord } from '#shared/record.ts';
import { isModelId, isOneOf } from './field-rules.ts';

const MAX_MODELS = 20;

interface VideoModel {
  id: string;
  look: VideoLook;
  /** The lengths that the model can make. */
  options: string[];
  from?: 'image';
}

export interface AiFeatures {
  on: AiKind[];
  /** The options by kind. Kinds that aren't listed have their usual options. */
  options?: Partial<Record<AiKind, string[]>>;
  aspects?: ImageAspect[];
  video?: { models: VideoModel[] };
}

const among = <Word>(known: readonly Word[], told: unknown) =>
  known.filter((word) => Array.isArray(told) && told.includes(word));

function modelOf(value: unknown): VideoModel[] {
  const told = asRecord(value) ?? {};
  const { id, look, from } = told;
  // Under which name a server lists the lengths isn't settled.
  const lengths = among(VIDEO_NEW_OPTIONS, Object.values(told).flat());
  if (!isModelId(id) || !isOneOf(VIDEO_LOOKS, look) || lengths.length === 0) return [];
  return [{ id, look, options: lengths, from: from === 'image' ? from : undefined }];
}

/** Reads the features from `aiCreate` in the server's status report. */
export function featuresOf(aiCreate: unknown): AiFeatures {
  const told = asRecord(aiCreate) ?? {};
  const features: AiFeatures = { on: among(AI_KINDS, told.on) };
  for (const kind of features.on) {
    const options = among<string>(AI_OPTIONS[kind], asRecord(told.options)?.[kind]);
    if (options.length > 0) features.options = { ...features.options, [kind]: options };
  }
  const aspects = among(IMAGE_ASPECTS, told.aspects);
  if (aspects.length > 0) features.aspects = aspects;
  const listed = asRecord(told.video)?.models;
  const models = Array.isArray(listed) ? listed.flatMap(modelOf).slice(0, MAX_MODELS) : [];
  if (models.length > 0) features.video = { models };
  return features;
}
