// Extra fields of the church edition's proposals, in the server's answer and in stored sessions.
import { isChurch } from '../../edition.ts';
import { asRecord } from '../../record.ts';
import { isMemberOf } from '../project-types.ts';
import { text } from './fields.ts';

export const CHURCH_LENGTH_KEYS = ['30s', '60s', '90s', '120s', '150s', '180s'] as const;
const MAX_CHURCH_PIECES = 22;
const CHURCH_EXTRA_KINDS = ['sentence', 'section'] as const;
const CHURCH_EXTRA_COLORS = ['green', 'yellow', 'blue', 'orange', 'cyan', 'white'] as const;
const CHURCH_EXTRA_TONES = ['calm', 'hopeful', 'urgent', 'warm', 'brand'] as const;
const MAX_KEYWORDS = 10;
const MAX_SUMMARY = 120;

/** The content of a candidate's `church` field. */
export interface ChurchExtra {
  /** "sentence" marks a clip that is put together from single sentences, and so may have many pieces. */
  kind: (typeof CHURCH_EXTRA_KINDS)[number];
  titleLines: [string, string];
  emphasisKeywords: { text: string; color: (typeof CHURCH_EXTRA_COLORS)[number] }[];
  summary?: string;
  tone: (typeof CHURCH_EXTRA_TONES)[number];
}

const isKeyword = (value: unknown) =>
  typeof asRecord(value)?.text === 'string' && isMemberOf(CHURCH_EXTRA_COLORS, asRecord(value)?.color);

function isChurchExtra(value: unknown): value is ChurchExtra {
  const { kind, titleLines: lines, emphasisKeywords: keywords, summary = '', tone } = asRecord(value) ?? {};
  return (
    isMemberOf(CHURCH_EXTRA_KINDS, kind) &&
    Array.isArray(lines) &&
    lines.length === 2 &&
    lines.every((line) => typeof line === 'string') &&
    Array.isArray(keywords) &&
    keywords.length <= MAX_KEYWORDS &&
    keywords.every(isKeyword) &&
    text(0, MAX_SUMMARY)(summary) !== null &&
    isMemberOf(CHURCH_EXTRA_TONES, tone)
  );
}

type Candidate = Readonly<Record<string, unknown>>;

/** Always null in the default edition. */
export const churchExtraOf = ({ church }: Candidate): ChurchExtra | null =>
  isChurch() && isChurchExtra(church) ? church : null;

/** Undefined when the usual limit applies. */
export const churchPiecesLimit = (candidate: Candidate): number | undefined =>
  churchExtraOf(candidate)?.kind === 'sentence' ? MAX_CHURCH_PIECES : undefined;
