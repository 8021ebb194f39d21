// Turns the server's proposals into a project that holds the first clip, and writes the texts on the cards of the
// others.

import { cappedText } from '#shared/project/checks/design-normalize.ts';
import { candidateRanges } from '#shared/project/checks/recommendation.ts';
import type { RecommendCandidate, Transcript } from '#shared/project/project-types.ts';
import { clockText } from '#shared/time-text.ts';
import { PROPOSALS } from '../ko-editing.ts';
import { tidy } from '../script/speech.ts';

const MAX_SCRIPT_CHARS = 600;

// ── Cards ───────────────────────────────────────────────────────────────────────────────────────────────

/** Returns what is said in a proposed clip, each sentence with its time, up to what a card can show. */
export function candidateScriptLines({ sentences }: Transcript, candidate: RecommendCandidate): string[] {
  const lines: string[] = [];
  let used = 0;
  for (const range of candidateRanges(candidate)) {
    for (const { text, start, end } of sentences) {
      const said = tidy(text);
      if (!said || !(start < range.end && end > range.start)) continue;
      const line = `${clockText(Math.max(start, range.start))} ${said}`;
      const lineBreak = lines.length > 0 ? 1 : 0;
      if (used + lineBreak + line.length <= MAX_SCRIPT_CHARS) {
        lines.push(line);
        used += lineBreak + line.length;
        continue;
      }
      const room = MAX_SCRIPT_CHARS - used - lineBreak - 1;
      if (room > 0) lines.push(`${cappedText(room)(line)!.trimEnd()}…`);
      else lines.push(`${lines.pop()!.slice(0, -1)}…`);
      return lines;
    }
  }
  return lines;
}

interface CardChip {
  key: 'found' | 'hook' | 'bundle' | 'genre';
  text: string;
}

interface ChipFacts {
  hookScene?: boolean;
  /** The genre that suits the clip. */
  genreFit?: string;
}

export function candidateChips(
  { origin, pieces }: RecommendCandidate,
  { hookScene, genreFit }: ChipFacts = {},
): CardChip[] {
  const chips: (CardChip | false)[] = [
    origin === 'search' && { key: 'found', text: PROPOSALS.found },
    hookScene === true && { key: 'hook', text: PROPOSALS.hookScene },
    pieces !== undefined && pieces.length > 1 && { key: 'bundle', text: PROPOSALS.bundle(pieces.length) },
    genreFit !== undefined && { key: 'genre', text: PROPOSALS.genreFit(genreFit) },
  ];
  return chips.filter((chip) => chip !== false);
}
