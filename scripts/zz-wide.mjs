// Has ffmpeg draw contact sheets of the motion templates, by group: each entering, settled and leaving; in the five
// colours on light and on dark footage; and with the longest input at three aspects.
//   node scripts/motion-sheets.mjs [FOLDER [WORD…]]
// A word is a kind of sheet (moments, colours, long, large), an id, "drawer:fun" or "group:chart". The large sheets
// show the settled samples close enough to judge details. Without a folder the sheets go to build/motion-sheets.
import { execFile } from 'node:child_process';
import { mkdir, mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join, resolve } from 'node:path';
import { argv, chdir } from 'node:process';
import { fileURLToPath } from 'node:url';
import { promisify } from 'node:util';
import { loadAppModules } from './app-modules.mjs';
import { copyFonts } from './fonts.mjs';

const [folderName, ...words] = argv.slice(2);
const root = fileURLToPath(new URL('..', import.meta.url));
const folder = folderName ? resolve(folderName) : join(root, 'build/motion-sheets');
chdir(root);

const app = await loadAppModules(`
  export * from './src/motion/testing/cases.ts';
  export { MOTION_THEME_IDS } from './src/motion/catalogue.ts';
  export { dialogueLine } from './src/ass/ass-text.ts';
  export { measuredFontsIn } from './src/captions/caption-font-metrics.ts';
  export { lineWidth } from './src/subtitles/titles/title-fit.ts';
`);

const FOOTAGE = 'gradients=seed=3:speed=0.00001:c0=0x2f4f6f:c1=0xe0c090:x0=0:y0=0';
/** Colours of the footage, in the subtitle format's notation. */
const GROUNDS = { light: 'E4EEF2', dark: '241C18' };

const momentShots = ({ layer }) =>
  Object.keys(app.MOMENTS).map((moment) => ({ layer, moment, note: moment }));
const colourShots = ({ layer }) =>
  Object.values(GROUNDS).flatMap((ground) =>
    app.MOTION_THEME_IDS.map((theme) => ({ layer: { ...layer, theme }, ground })),
  );
const longShots = ({ id, layer }) =>
  ['words', 'unbroken', 'numbers'].map((note) => ({ layer: { ...layer, ...app.INPUTS[note](id) }, note }));

const SHEETS = [
  { kind: 'moments', aspect: '9:16', width: 216, columns: 9, rows: 4, shotsOf: momentShots },
  { kind: 'colours', aspect: '1:1', width: 196, columns: 10, rows: 8, shotsOf: colourShots },
  { kind: 'long', aspect: '9:16', width: 216, columns: 9, rows: 4, shotsOf: longShots },
  { kind: 'long', aspect: '1:1', width: 320, columns: 6, rows: 5, shotsOf: longShots },
  { kind: 'long', aspect: '16:9', width: 320, columns: 6, rows: 8, shotsOf: longShots },
  { kind: 'wide', aspect: '16:9', width: 400, columns: 5, rows: 9, shotsOf: ({ layer }) => [{ layer }] },
];

const work = await mkdtemp(join(tmpdir(), 'motion-sheets-'));
await mkdir(folder, { recursive: true });
await copyFonts(join(work, 'fonts'));
const fonts = app.measuredFontsIn(join(work, 'fonts'));
const font = { ...fonts.metricsOf('Pretendard'), measure: fonts.advancesOf('Pretendard') };
const measure = (text, px) => app.lineWidth({ ...font, text }, px, 0);

/** Returns the footage behind a drawing, and its name in the corner. */
function surroundings({ title, note = '', ground }, index, frame, width) {
  const start = (index + 0.6) * app.REEL_STEP;
  const line = (layer, text) =>
    app.dialogueLine({ layer, start, end: start + app.REEL_STEP, style: 'MotionBox', text });
  const label = line(
    9,
    `{\\an1\\pos(8,${frame.y - 8})\\bord4\\fs${Math.round((15 * frame.x) / width)}}${title} ${note}`,
  );
  const cover = `m 0 0 l ${frame.x} 0 ${frame.x} ${frame.y} 0 ${frame.y}`;
  return ground ? [label, line(0, `{\\rMotionText\\pos(0,0)\\1c&H${ground}&\\p1}${cover}`)] : [label];
}

async function drawSheets({ kind, aspect, width, columns, rows, shotsOf }, name, cases) {
  const frame = app.FRAMES[aspect];
  const height = 2 * Math.round((width * frame.y) / frame.x / 2);
  const shots = cases.flatMap((each) =>
    shotsOf(each).map((shot) => ({ ...shot, title: each.name.split(' ').slice(2).join(' ') })),
  );
  const { styles, events } = app.reel(shots, frame, measure);
  events.push(...shots.flatMap((shot, index) => surroundings(shot, index, frame, width)));
  await writeFile(join(work, 'reel.ass'), app.documentOf(frame, { styles, events }));
  const tiles = `${Math.min(columns, shots.length)}x${Math.min(rows, Math.ceil(shots.length / columns))}`;
  const source = `${FOOTAGE}:x1=${width - 1}:y1=${height - 1}:s=${width}x${height}:r=1:d=${shots.length}`;
  const filter = `format=gbrp,setpts=(N+1)*${app.REEL_STEP}/TB,ass=reel.ass:fontsdir=fonts,tile=${tiles}:padding=4`;
  const sheet = join(folder, `${name}-${kind}-${aspect.replace(':', 'x')}-%d.png`);
  const args = [
    '-y',
    '-loglevel',
    'error',
    '-f',
    'lavfi',
    '-i',
    source,
    '-vf',
    filter,
    '-fps_mode',
    'passthrough',
    sheet,
  ];
  await promisify(execFile)('ffmpeg', args, { cwd: work });
}

const kinds = words.filter((word) => SHEETS.some(({ kind }) => kind === word));
const picks = words.filter((word) => !kinds.includes(word));
const groupOf = ({ name }) => /group:(\S+)/.exec(name)[1];
// Everything that was requested by name is put on common sheets.
const piles =
  picks.length > 0
    ? [
        [
          picks[0].replace(':', '-'),
          app.CASES.filter(({ name }) => picks.some((word) => name.split(' ').includes(word))),
        ],
      ]
    : [...new Set(app.CASES.map(groupOf))].map((group) => [
        group,
        app.CASES.filter((each) => groupOf(each) === group),
      ]);
try {
  for (const [name, cases] of piles) {
    if (cases.length === 0) throw new Error(`no template goes by ${picks.join(' ')}`);
    for (const sheet of SHEETS) {
      if (kinds.length === 0 || kinds.includes(sheet.kind)) await drawSheets(sheet, name, cases);
    }
  }
} finally {
  await rm(work, { recursive: true, force: true });
}
console.log(`the sheets lie in ${folder}`);
