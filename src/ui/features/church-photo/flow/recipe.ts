import {
  emptyContent,
  type PhotoCell,
  type PhotoContent,
  type PhotoTexts,
  TEXT_LIMITS,
} from '#church/photo-stage/plan/photo-content.ts';
import { templateOf } from '#church/photo-stage/plan/templates.ts';
import { finiteNumber } from '#shared/numbers.ts';
import { asRecord, textOf, textUpTo } from '#shared/record.ts';
import { FIELDS } from '../ko-photo.ts';

export interface Recipe {
  templateId: string;
  content: PhotoContent;
}

export const TEXT_KEYS = Object.keys(FIELDS) as (keyof PhotoTexts)[];

function cellOf(value: unknown): PhotoCell[] {
  const { id, path, kind, takenAt, caption, kept, span, sound } = asRecord(value) ?? {};
  if (typeof id !== 'string' || !id) return [];
  const [start, seconds] = [finiteNumber(asRecord(span)?.start), finiteNumber(asRecord(span)?.seconds)];
  return [
    {
      id,
      path: textOf(path) || undefined,
      kind: kind === 'video' ? kind : 'photo',
      takenAt: textOf(takenAt) || undefined,
      caption: textUpTo(caption, TEXT_LIMITS.caption) || undefined,
      kept: kept === true || undefined,
      span: start !== null && seconds !== null ? { start, seconds } : undefined,
      sound: sound === false ? false : undefined,
    },
  ];
}

/** The stored text is only known to be JSON. Invalid fields get their default value. */
export function readRecipe(json: string): Recipe | null {
  let stored: Readonly<Record<string, unknown>> | null | undefined;
  try {
    stored = asRecord(JSON.parse(json));
  } catch {
    return null;
  }
  const given = asRecord(stored?.content);
  if (!given || !Array.isArray(given.media)) return null;
  const { id: templateId, theme } = templateOf(String(stored!.templateId));
  const cells = new Map(given.media.flatMap(cellOf).map((cell) => [cell.id, cell]));
  const content: PhotoContent = {
    ...emptyContent(finiteNumber(given.seed) ?? 0),
    media: [...cells.values()],
    reordered: given.reordered === true,
    aspect: given.aspect === '16:9' ? '16:9' : '9:16',
    palette: theme.palettes[Number(given.palette)] ? Number(given.palette) : 0,
    bgmId: (typeof given.bgmId === 'string' && given.bgmId) || null,
  };
  for (const key of TEXT_KEYS) content[key] = textUpTo(given[key], TEXT_LIMITS[key]);
  return { templateId, content };
}
