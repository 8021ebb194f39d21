import { execFileSync } from 'node:child_process';
import { mkdtempSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { createNarrationFiles } from '#audio/narration/narration-files.ts';
import { readRecipe } from '#audio/narration/narration-stitch.ts';
import type { SourceSpan, VoiceRecording } from '#shared/project/project-types.ts';
import { buildStageTimeMap } from '#subtitles/stage/stage-time-map.ts';
import { heardTones } from '../../../../test/fixtures/heard-tones.ts';
import { cutRecording, type FilmLines } from './recorded-voice.ts';

/** Returns a recording of 12 seconds that plays 100 Hz in its first second, 200 Hz in its second one, and so on. */
function record(): string {
  const dir = mkdtempSync(join(tmpdir(), 'recorded-'));
  onTestFinished(() => rm(dir, { recursive: true, force: true, maxRetries: 9 }));
  const path = join(dir, 'ai-voice.mp3');
  const tones = 'aevalsrc=sin(2*PI*100*(floor(t)+1)*t):d=12:s=44100';
  execFileSync('ffmpeg', ['-v', 'error', '-f', 'lavfi', '-i', tones, path]);
  const files = createNarrationFiles({ getTtsDir: () => dir, resolveMediaBinary: (program) => program });
  const stitch = async (asked: unknown) => {
    const recipe = readRecipe(asked);
    return recipe ? files.runNarrationStitch(recipe) : { ok: false };
  };
  vi.stubGlobal('qxDesktop', { shorts: { tts: { stitch } } });
  onTestFinished(() => void vi.unstubAllGlobals());
  return path;
}

/** Returns which second of the recording is heard at each of these times; 0 is silence. */
const heardAt = (path: string | null, times: readonly number[]) =>
  heardTones(path!, times).map((hertz) => Math.round(hertz / 100));

const filmOf = (cuts: readonly (readonly [number, number, number?])[], playbackSpeed = 1) =>
  buildStageTimeMap({
    playbackSpeed,
    renderedSegments: cuts.map(([startSeconds, endSeconds, rate]) => ({ startSeconds, endSeconds, rate })),
  });

test('a changed voice says at each moment what the film shows, whatever was cut, moved or sped up', async () => {
  const path = record();
  // The film showed the seconds 20 to 26 and 30 to 36 of its source.
  const spans = [
    { start: 20, end: 26 },
    { start: 30, end: 36 },
  ];
  const recording: VoiceRecording = { path, voice: 'e1', speed: 1, spans };
  const cut = (...film: Parameters<typeof filmOf>) => cutRecording(recording, filmOf(...film));
  const whole = [
    [20, 26],
    [30, 36],
  ] as const;
  expect(await cut(whole)).toBe(path);
  expect(
    heardAt(
      await cut([
        [20, 22],
        [23.5, 26],
        [30, 31],
      ]),
      [0.5, 1.5, 2.25, 3, 4, 5],
    ),
  ).toEqual([1, 2, 4, 5, 6, 7]);
  expect(heardAt(await cut([[31, 33], whole[0]]), [0.5, 1.5, 2.5, 7.5])).toEqual([8, 9, 1, 6]);
  expect(heardAt(await cut(whole, 2), [0.25, 2.75, 5.75])).toEqual([1, 6, 12]);
  // Nobody hears that a moment is missing. What is longer has to be ordered.
  expect(await cut([[19.95, 22]])).toBeTruthy();
  expect(await cut([[20, 27]])).toBeNull();
  // With shortened pauses, a film plays more of the pauses around its words.
  const wider = (...words: SourceSpan[]) => cutRecording(recording, filmOf([[19.8, 26.4]]), words);
  expect(heardAt(await wider({ start: 20, end: 26 }), [0.5, 6])).toEqual([1, 6]);
  expect(await wider({ start: 26.2, end: 26.5 })).toBeNull();
});

test('a dub says each line where the film has it now, and is ordered only for a new line', async () => {
  const path = record();
  const lines = [
    { text: 'One', from: 0, seconds: 2 },
    { text: 'Two', from: 4, seconds: 3 },
    { text: 'Three', from: 9, seconds: 1 },
  ];
  const said = (starts: Record<string, number>): FilmLines => ({
    lines: Object.entries(starts).map(([text, start]) => ({ text, start, end: start + 1 })),
    clipSeconds: 8,
  });
  const cut = (starts: Record<string, number>) => cutRecording({ path, lang: 'en', lines }, said(starts));
  expect(await cut({ One: 0, Two: 4, Three: 9 })).toBe(path);
  expect(heardAt(await cut({ One: 0, Two: 2.5, Three: 6 }), [0.5, 1.5, 2.25, 3, 5, 5.75, 6.5])).toEqual([
    1, 2, 0, 5, 7, 0, 10,
  ]);
  expect(heardAt(await cut({ Two: 1 }), [0.5, 1.5, 3.5, 5])).toEqual([0, 5, 7, 0]);
  expect(await cut({ One: 0, Four: 3 })).toBeNull();
});
