// Draws the example of an automatic draft: a still of each of three clips of every sample, in the look of a new clip and
// with the application's own renderer. They are kept in the repository: node scripts/draft-pictures.mjs
import { execFile } from 'node:child_process';
import { randomUUID as newId } from 'node:crypto';
import { copyFile, mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { promisify } from 'node:util';
import { loadAppModules } from './app-modules.mjs';
import { buildApplication } from './build.mjs';

const run = promisify(execFile);
/** For each sample, its clips as the number of the first sentence and the two lines of the title. */
const SCENES = {
  'ko-review': [
    [0, '환불하려던 텀블러', '3주 써 봤더니'],
    [3, '아침에 담은 커피', '저녁까지 뜨거울까'],
    [11, '사도 되는 사람', '말리고 싶은 사람'],
  ],
  'ko-info': [
    [1, '할 일이 안 주는', '진짜 이유'],
    [5, '할 일 목록은', '동사로 끝내세요'],
    [10, '하루에 세 개만', '적어 보세요'],
  ],
  'ko-talk': [
    [0, '첫 달 매출', '4만 2천 원'],
    [10, '한 권만 파는', '동네 책방'],
    [22, '처음 가게 여는', '분들께 한마디'],
  ],
};
/** The still shows a clip when this share of its first sentence has been spoken. */
const SAID_SHARE = 0.6;

process.chdir(fileURLToPath(new URL('..', import.meta.url)));
await buildApplication();
const app = await loadAppModules(`
  export { SAMPLES } from './src/editing/proposals/samples.ts';
  export { projectFromSample } from './src/editing/proposals/new-project.ts';
  export { candidateCommands } from './src/editing/proposals/candidate-cuts.ts';
  export { applyCommand } from './src/shared/project/project-reducer.ts';
  export { buildPayload } from './src/shared/project/build-payload.ts';
`);
const work = await mkdtemp(join(tmpdir(), 'draft-pictures-'));

async function drawSample(sample) {
  // Copies the sample, since the renderer saves measurements next to the video.
  const path = join(work, `${sample.id}.mp4`);
  await copyFile(`assets/sample/${sample.id}.mp4`, path);
  const transcript = JSON.parse(await readFile(`assets/sample/${sample.id}-transcript.json`, 'utf8'));
  const mediaInfo = { durationSeconds: sample.seconds, width: 1920, height: 1080 };
  const file = { path, name: sample.id, playbackUrl: '', mediaInfo };
  const project = app.projectFromSample(sample, file, { transcript, fingerprint: '' }, newId, '');
  const { sentences } = project.transcript;

  for (const [place, [index, title, hook]] of SCENES[sample.id].entries()) {
    const first = sentences[index];
    const opening = { title, hook, startSeconds: first.start, endSeconds: first.end, emphasisKeywords: [] };
    const ids = { clipId: 'clip', firstCutId: 'cut', newId };
    const made = app
      .candidateCommands(opening, { sourceDuration: sample.seconds, sentences, ...ids })
      .reduce(app.applyCommand, project);
    const stem = join(work, `${sample.id}-draft-${place + 1}`);
    await writeFile(`${stem}.json`, JSON.stringify(app.buildPayload(made, ids.clipId)));
    await run(process.execPath, [
      ...['build/core/main.mjs', `--qx-user-data-dir=${stem}`],
      ...[`--qx-render-payload=${stem}.json`, `--qx-render-out=${stem}.mp4`],
    ]);
    await run('ffmpeg', [
      ...[
        '-v',
        'error',
        '-y',
        '-ss',
        (SAID_SHARE * (first.end - first.start)).toFixed(2),
        '-i',
        `${stem}.mp4`,
      ],
      ...['-frames:v', '1', '-vf', 'scale=216:384:flags=area', '-quality', '80', '-map_metadata', '-1'],
      `src/ui/public/samples/${sample.id}-draft-${place + 1}.webp`,
    ]);
  }
}

try {
  await Promise.all(app.SAMPLES.map(drawSample));
} finally {
  await rm(work, { recursive: true, force: true });
}
