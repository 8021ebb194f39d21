import { expect, test, vi } from 'vitest';
import { sampleProject } from '#shared/testing/sample-project.ts';
import { createNoteSpeech } from './note-speech.ts';

const CUTS = [{ id: 'a', startSeconds: 2, endSeconds: 12, durationSeconds: 10 }];
const PARTLY_HEARD = {
  ...sampleProject,
  source: { ...sampleProject.source!, section: { from: 0, to: 5 }, sectionInFile: true },
};

test.each([
  ['whose source is heard', sampleProject, {}, [{ cuts: CUTS, startsAt: 1.2, speed: 2 }]],
  ['whose source was heard in part', PARTLY_HEARD, {}, []],
  ['that is dubbed', sampleProject, { sourceVolume: 0 }, []],
  ['with an intro, in which anybody may speak', sampleProject, { introVideo: { path: 'a.mp4' } }, []],
])('the speech of a film %s', async (_, project, payload, noted) => {
  const noteFilm = vi.fn(async (_path: string, _speech: object) => {});
  const noteSpeech = createNoteSpeech({
    noteFilm: () => noteFilm,
    loadProject: async () => ({ ok: true, project, versionName: null, sourceStatus: 'ok' }) as never,
    captionExportOffsetSeconds: async () => 1.2,
  });
  const result = { renderedSegments: CUTS, durationSeconds: 5 };
  await noteSpeech('film.mp4', payload, result, { projectId: project.id });
  expect(noteFilm.mock.calls.map(([, speech]) => speech)).toMatchObject(noted);
});
