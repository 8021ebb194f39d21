// Decides whether a clip has to be labelled as AI-made. Only recorded facts count, and page and core use the same rule.
import {
  AI_LABEL_KIND_NAMES,
  AI_LABEL_KINDS,
  AI_PROVIDERS,
  type AiKind,
  type AiLabelKind,
  type AiMadeRow,
  type AiMadeRows,
  type AiProvider,
  MEDIA_OF,
} from './ai-kinds.ts';
import type { Design } from './project/project-types.ts';
import { asRecord } from './record.ts';
import type { RenderPayload } from './render/render-payload.ts';

export const OWN_MUSIC = 'user:';

const KIND_OF_MADE: Partial<Record<AiKind, AiLabelKind>> = {
  video: 'video',
  music: 'music',
  sfx: 'sfx',
  'voice-tts': 'voice',
  'voice-change': 'voice',
  'voice-clone': 'voice',
  dub: 'dub',
  scratch: 'scratch',
};
const kindOfInfo = ({ kind, sticker }: AiMadeRow) =>
  kind === 'image' && sticker ? 'sticker' : (KIND_OF_MADE[kind] ?? 'image');

/** The fields of a clip's design that name a file. */
interface Materials
  extends Partial<Pick<Design, 'layers' | 'brand' | 'intro' | 'outro' | 'thumbnail' | 'narration' | 'sfx'>> {
  bgm?: { id?: string };
  background?: { kind: string; path?: string };
}

interface AiInfo {
  kinds: AiLabelKind[];
  providers: AiProvider[];
}

/** Every material that the film shows or plays: a path, or the id of a track of the user's own music. */
export function marksOf(design: Materials, sourcePath?: string): string[] {
  const { layers, bgm, background, brand, intro, outro, thumbnail, sfx } = design;
  const hasEndCard = outro?.enabled === true && !outro.videoPath;
  const marks = [
    ...(Array.isArray(layers) ? layers : []).map(
      (layer) => (layer?.kind === 'image' || layer?.kind === 'video') && layer.path,
    ),
    String(bgm?.id).startsWith(OWN_MUSIC) && bgm?.id,
    ...(Array.isArray(sfx) ? sfx : []).map((cue) => String(cue?.sound).startsWith(OWN_MUSIC) && cue.sound),
    background?.kind === 'image' && background.path,
    (brand?.placement !== 'off' || hasEndCard) && brand?.markPath,
    intro?.videoPath,
    outro?.enabled === true && outro.videoPath,
    // The thumbnail is the film's first frame.
    thumbnail?.enabled && thumbnail.imagePath,
    sourcePath,
  ];
  return [...new Set(marks.filter((mark): mark is string => typeof mark === 'string' && mark !== ''))];
}

function madeRowsFor(marks: readonly string[], made?: AiMadeRows | null): AiMadeRow[] {
  if (!made) return [];
  const sounds = Object.entries(made).filter(([, { kind }]) => MEDIA_OF[kind] === 'audio');
  const byTrack = new Map(sounds.map(([path, row]) => [OWN_MUSIC + path.split(/[\\/]/).at(-1), row]));
  return marks.flatMap((mark) => (Object.hasOwn(made, mark) ? made[mark] : byTrack.get(mark)) ?? []);
}

const inLabelOrder = (kinds: readonly unknown[]) => AI_LABEL_KINDS.filter((kind) => kinds.includes(kind));

const aiMarksMade = (marks: readonly string[], made?: AiMadeRows | null): AiLabelKind[] =>
  inLabelOrder(madeRowsFor(marks, made).map(kindOfInfo));

function aiMarksProviders(marks: readonly string[], made?: AiMadeRows | null): AiProvider[] {
  const rows = madeRowsFor(marks, made);
  return AI_PROVIDERS.filter((provider) => rows.some((row) => row.provider === provider));
}

/**
 * The kinds of AI material in a clip. Narration is always spoken by an AI, so it counts without a row in the record.
 */
export function aiKindsUsed(
  { source }: { source?: { path?: string; scratch?: unknown } | null },
  { design }: { design: Materials },
  made?: AiMadeRows | null,
): AiLabelKind[] {
  return inLabelOrder([
    ...aiMarksMade(marksOf(design, source?.path), made),
    design.narration && 'voice',
    asRecord(source?.scratch)?.ai === true && 'scratch',
  ]);
}

function designOfPayload(payload: RenderPayload): Materials {
  const {
    layers,
    bgm,
    narration,
    backgroundImage,
    brandOverlay,
    ending,
    introVideo,
    endingVideo,
    thumbnailImage,
    sfx,
  } = payload;
  const overlaid = brandOverlay?.placement === 'off' ? undefined : brandOverlay?.markPath;
  return {
    layers,
    bgm,
    narration,
    sfx,
    background: { kind: 'image', path: backgroundImage?.path },
    brand: { markPath: overlaid || ending?.markPath },
    intro: { videoPath: introVideo?.path ?? '' },
    outro: { enabled: true, videoPath: endingVideo?.path },
    thumbnail: { enabled: true, imagePath: thumbnailImage },
  };
}

interface FinishedExport {
  payload: RenderPayload;
  /** The page's `ExportMeta`, not yet checked. */
  record?: unknown;
  made?: AiMadeRows | null;
}

export function exportAiInfo({ payload, record, made }: FinishedExport): AiInfo {
  const design = designOfPayload(payload);
  const { scratchAi, aiVoice } = asRecord(record) ?? {};
  // If there is a voice but no narration, the voice belongs to scenes that an AI made.
  const scratch = { ai: scratchAi === true || (aiVoice === true && !design.narration) };
  const kinds = aiKindsUsed({ source: { path: payload.videoPath, scratch } }, { design }, made);
  const marks = [...marksOf(design, payload.videoPath), design.narration?.path ?? ''];
  return { kinds, providers: kinds.length > 0 ? aiMarksProviders(marks, made) : [] };
}

/** Whether a film's metadata says, with this comment, that it contains AI-made material. */
export const isAiMark = (comment: unknown) => /\bAI\b/.test(String(comment));

export function labelText(productName: string, kinds: readonly AiLabelKind[]): string {
  const names = inLabelOrder(kinds).map((kind) => AI_LABEL_KIND_NAMES[kind]);
  return `AI 생성 콘텐츠 포함 · ${productName}${names.length > 0 ? ` (${names.join(', ')})` : ''}`;
}
