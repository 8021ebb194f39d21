// Measures reading in the running application: ten 12-megapixel photos, a long document and a minute of video, and
// how long the core keeps another request waiting meanwhile.
import { execFileSync } from 'node:child_process';
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { loadavg, tmpdir } from 'node:os';
import { join } from 'node:path';
import { Document, Packer, Paragraph, TextRun } from 'docx';
import { runApplication } from './running-app.mjs';

const ROUNDS = 3;
const TALK = 'assets/sample/ko-talk.mp4';
const dir = mkdtempSync(join(tmpdir(), 'bench-intake-'));
const ffmpeg = (line, out) => execFileSync('ffmpeg', ['-v', 'error', '-y', ...line.split(' '), out]);

// Noise makes the files as large as those of a camera.
ffmpeg(`-i ${TALK} -vf fps=2,scale=4000:3000,noise=alls=14 -frames:v 10 -q:v 3`, join(dir, '%d.jpg'));
const photos = Array.from({ length: 10 }, (_, index) => join(dir, `${index + 1}.jpg`));
const video = join(dir, 'minute.mp4');
ffmpeg(`-stream_loop -1 -i ${TALK} -t 60 -s 1920x1080 -preset ultrafast`, video);
const doc = join(dir, 'long.docx');
const sentence = () =>
  new TextRun({ text: '오늘 아침에 딴 사과를 바로 보내 드려요. ', bold: true, size: 22 });
const paragraphs = Array.from({ length: 3000 }, () => new Paragraph({ children: [1, 2, 3].map(sentence) }));
writeFileSync(doc, await Packer.toBuffer(new Document({ sections: [{ children: paragraphs }] })));

/**
 * Runs in the page. Returns how long a reading took, and the longest time that another request had to wait meanwhile.
 */
async function timedRead(request) {
  const from = performance.now();
  let answer;
  let longestWait = 0;
  const reading = qxDesktop.shorts.scratch.read(request).then((read) => {
    answer = read;
    return performance.now() - from;
  });
  while (!answer) {
    const asked = performance.now();
    await qxDesktop.shorts.scratch.read({});
    longestWait = Math.max(longestWait, performance.now() - asked);
    await new Promise((resolve) => setTimeout(resolve, 10));
  }
  if (!answer.ok || answer.failed?.length || answer.photos?.some(({ kind }) => !kind))
    throw new Error('not read');
  return `${Math.round(await reading)} ms (longest wait ${Math.round(longestWait)})`;
}

const { page, quit } = await runApplication(join(dir, 'data'));
try {
  for (const request of [
    { kind: 'photos', paths: photos },
    { kind: 'doc', path: doc },
    { kind: 'videos', paths: [video] },
  ]) {
    const rounds = [];
    while (rounds.length < ROUNDS) rounds.push(await page.evaluate(timedRead, request));
    console.log(`${request.kind}: ${rounds.join(', ')}`);
  }
  const from = performance.now();
  for (const photo of photos) ffmpeg(`-i ${photo} -vf scale=512:-2`, join(dir, 'plain.jpg'));
  console.log(`plain ffmpeg shrinks the photos in ${Math.round(performance.now() - from)} ms`);
  console.log(`load ${loadavg()[0].toFixed(1)}`);
} finally {
  await quit();
  rmSync(dir, { recursive: true, force: true });
}
