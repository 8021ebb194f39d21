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
  key: 'found' | 'run' | 'hook' | 'bundle' | 'genre' | 'music';
  text: string;
  tone: 'found' | 'run' | 'bundle' | 'hook' | 'music';
}

interface ChipFacts {
  /** Text about the work that is running for this card. */
  run?: string;
  hookScene?: boolean;
  /** The genre that suits the clip. */
  genreFit?: string;
  /** Name of the music chosen for the clip. */
  bgm?: string;
}

export function candidateChips(
  { origin, pieces }: RecommendCandidate,
  { run, hookScene, genreFit, bgm }: ChipFacts = {},
): CardChip[] {
  const chips: (CardChip | false)[] = [
    origin === 'search' && { key: 'found', text: PROPOSALS.found, tone: 'found' },
    run !== undefined && { key: 'run', text: run, tone: 'run' },
    hookScene === true && { key: 'hook', text: PROPOSALS.hookScene, tone: 'hook' },
    pieces !== undefined &&
      pieces.length > 1 && { key: 'bundle', text: PROPOSALS.bundle(pieces.length), tone: 'bundle' },
    genreFit !== undefined && { key: 'genre', text: PROPOSALS.genreFit(genreFit), tone: 'found' },
    bgm !== undefined && { key: 'music', text: PROPOSALS.music(bgm), tone: 'music' },
  ];
  return chips.filter((chip) => chip !== false);
}
