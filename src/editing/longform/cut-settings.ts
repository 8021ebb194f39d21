// How the user wants long videos cut.
import { anyNumber, flag, oneOf } from '#shared/project/checks/fields.ts';
import type { PauseAuto } from '#shared/project/project-types.ts';
import { asRecord } from '#shared/record.ts';
import { soundPauseRule } from '../cuts/pause-batch.ts';
import { type Tempo, tempoPause } from '../script/fillers.ts';
import { CUT_SUMMARY } from './ko-longform.ts';

export const LINE_LENGTHS = [16, 22, 28] as const;
const MAX_SUMMARY_CHARS = 60;

export interface CutSettings {
  tempo: Tempo;
  pause: Pick<PauseAuto, 'overSeconds' | 'keepSeconds'>;
  /** Whether pauses are cut out. */
  pauseAuto: boolean;
  /** Whether fillers such as "um" are cut out. */
  fillers: boolean;
  hook: boolean;
  /** Which texts the review offers to lay on the picture. */
  points: { numbers: boolean; chapters: boolean };
  lineChars: number | null;
}

export function cleanCutSettings(raw: unknown): CutSettings {
  const given = asRecord(raw) ?? {};
  const tempo = oneOf(['fast', 'normal'] as const)(given.tempo) ?? 'normal';
  const [pause, points, usual] = [asRecord(given.pause), asRecord(given.points), tempoPause(tempo)];
  return {
    tempo,
    pause: soundPauseRule({
      overSeconds: anyNumber(pause?.overSeconds) ?? usual.overSeconds,
      keepSeconds: anyNumber(pause?.keepSeconds) ?? usual.keepSeconds,
    }),
    pauseAuto: flag(given.pauseAuto) ?? true,
    fillers: flag(given.fillers) ?? true,
    hook: flag(given.hook) ?? false,
    points: { numbers: flag(points?.numbers) ?? true, chapters: flag(points?.chapters) ?? true },
    lineChars: oneOf(LINE_LENGTHS)(given.lineChars),
  };
}

export function cutSettingsSummary({
  tempo,
  pause,
  pauseAuto,
  fillers,
  hook,
  points,
  lineChars,
}: CutSettings): string {
  const parts = [
    CUT_SUMMARY.tempo[tempo],
    pauseAuto && CUT_SUMMARY.pause(pause.overSeconds, pause.keepSeconds),
    CUT_SUMMARY.fillers(fillers),
    hook && CUT_SUMMARY.hook,
    (points.numbers || points.chapters) && CUT_SUMMARY.points,
    lineChars !== null && CUT_SUMMARY.lineChars(lineChars),
  ].filter(Boolean);
  while (parts.length > 1 && parts.join(' · ').length > MAX_SUMMARY_CHARS) parts.pop();
  return parts.join(' · ');
}
