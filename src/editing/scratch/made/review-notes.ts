// Finds scenes of a made video that the user should check.
import { clamp } from '#shared/numbers.ts';
import { roundSeconds } from '#shared/project/project-types.ts';
import type { ScratchLanguage } from '#shared/scratch/plan.ts';
import type { SceneFacts } from '#shared/scratch/run.ts';
import { templateOf } from '../ko-templates.ts';
import { hasFormalEnding } from '../plan/polite-endings.ts';

const NOTE_KINDS = ['length', 'card', 'repeat', 'tone', 'caption'] as const;
export type NoteKind = (typeof NOTE_KINDS)[number];

export interface ReviewNote {
  scene: number;
  kinds: NoteKind[];
  /** Where the player jumps to, in seconds of the reel. */
  at: number;
}

/** A video may end this much before its scene does, since nobody notices. */
const LENGTH_ALLOWANCE_SECONDS = 1;
/** A file may have been shown by this many earlier scenes before it is reported as a repeat. */
const REPEAT_LIMIT = 2;
/** Characters a second that a viewer can read, without spaces. */
const READING_SPEED: Record<ScratchLanguage, number> = { ko: 10, en: 20, ja: 10 };

export function reviewNotes(
  plan: { template: string; scenes: readonly { text: string }[] },
  language: ScratchLanguage,
  reel: { scenes: readonly { start: number; end: number; voiceAt?: number }[] },
  sceneFacts: readonly SceneFacts[] = [],
): ReviewNote[] {
  const checksTone = language === 'ko' && templateOf(plan.template)?.tone === 'haeyo';
  const facts = sceneFacts.length === reel.scenes.length ? sceneFacts : [];
  const files = facts.map(({ got, file }) => (got === 'card' ? null : file));
  return reel.scenes.flatMap(({ start, end, voiceAt = start }, scene) => {
    const [line, file] = [plan.scenes[scene]?.text ?? '', files[scene]];
    const { got, want, videoSeconds } = facts[scene] ?? {};
    const earlier = files.slice(0, scene).filter((other) => other === file).length;
    const found: Record<NoteKind, unknown> = {
      length: videoSeconds && end - start > videoSeconds + LENGTH_ALLOWANCE_SECONDS,
      card: got === 'card' && want !== 'card',
      repeat: file && (earlier > REPEAT_LIMIT || files[scene - 1] === file),
      tone: checksTone && hasFormalEnding(line),
      caption: line.replace(/\s/g, '').length / READING_SPEED[language] > end - start,
    };
    const kinds = NOTE_KINDS.filter((kind) => found[kind]);
    return kinds.length > 0
      ? { scene, kinds, at: roundSeconds(clamp(voiceAt, start, Math.max(start, end - 0.05))) }
      : [];
  });
}
