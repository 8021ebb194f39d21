// Compares the tempo and loudness of the built-in tracks with independent tools: node scripts/check-music.mjs. Needs
// aubio (aubio-tools).
import { execFileSync } from 'node:child_process';
import { app, FOLDER, ffmpeg, readTable, SCORES } from './music/tables.mjs';

/**
 * Returns the tempo from the median gap between beats. "aubio tempo" uses the mean, which is wrong when a part is
 * counted at double speed.
 */
function tempoByAubio(path) {
  const times = String(execFileSync('aubio', ['beat', path], { stdio: 'pipe' }))
    .trim()
    .split(/\s+/);
  const gaps = times.slice(1).map((time, index) => time - times[index]);
  return Math.round(60 / gaps.sort((a, b) => a - b)[Math.floor(gaps.length / 2)]);
}

const beats = await readTable('beats');
for (const { file, bpm, mood, remote } of await readTable('catalog')) {
  if (remote) continue;
  const path = `${FOLDER}/${file}`;
  const { stderr } = await ffmpeg([
    '-i',
    path,
    '-af',
    'ebur128=peak=true:framelog=verbose',
    '-f',
    'null',
    '-',
  ]);
  const [lufs, peak] = [/I:\s+(\S+) LUFS/, /Peak:\s+(\S+) dBFS/].map((line) => Number(line.exec(stderr)[1]));
  const found = tempoByAubio(path);
  const hasDrums = SCORES.some(({ id, kit }) => kit && file === `qx-${id}.ogg`);
  const faults = [
    Math.abs(lufs - app.BGM_LUFS) > 1 && 'LOUDNESS',
    peak > -1 && 'PEAK',
    hasDrums && ![0.5, 1, 2].some((times) => Math.abs(found / (bpm * times) - 1) < 0.03) && 'TEMPO',
  ].filter(Boolean);
  if (faults.length > 0) process.exitCode = 1;
  const beat = app.steady(beats[file]) ? 'steady' : 'not steady';
  console.log(`${file} (${mood}): ${lufs} LUFS, ${peak} dBTP, ${found} for ${bpm} bpm, ${beat}`, ...faults);
}
