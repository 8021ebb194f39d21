import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { transcriptOf } from '#shared/testing/sample-project.ts';
import { sampleFilm } from './sample-film.ts';

test('the sample becomes a titled short without its pauses; without a sample there is none', async () => {
  const dir = mkdtempSync(join(tmpdir(), 'sample-'));
  const probe = {
    sourceMediaInfo: async () => ({
      durationSeconds: 12,
      width: 1920,
      height: 1080,
      codec: 'h264',
      hasAudio: true,
    }),
  };
  expect(await sampleFilm(dir, probe)).toBeNull();
  // Half a second of silence separates the words.
  const transcript = transcriptOf('오늘은 바다에 왔어요', '정말 좋네요');
  writeFileSync(join(dir, 'ko-review-transcript.json'), JSON.stringify(transcript));
  const film = await sampleFilm(dir, probe);
  rmSync(dir, { recursive: true });

  expect(film).toMatchObject({ videoPath: join(dir, 'ko-review.mp4'), title: { mode: 'fixed' } });
  const cuts = film?.candidate?.segments ?? [];
  const shown = cuts.reduce((sum, cut) => sum + cut.sourceEndSeconds - cut.sourceStartSeconds, 0);
  expect(cuts.length).toBeGreaterThan(2);
  expect(shown).toBeLessThan(4);
  expect(cuts.flatMap(({ captions }) => captions?.map(({ text }) => text)).join(' ')).toContain('바다에');
});
