// Draws the pictures from which looks are chosen, with the application's own renderer, so that each shows what the film
// will show: node scripts/look-pictures.mjs [templates|captions|titles|colours|fonts [id…]]. They are kept in the
// repository; run it when a look has changed.
import { execFile } from 'node:child_process';
import { copyFile, mkdir, mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { promisify } from 'node:util';
import { loadAppModules } from './app-modules.mjs';
import { buildApplication } from './build.mjs';
import { readFromPackage } from './font-packages.mjs';
import { CAPTION_TEXT, COLOUR_TEXT, FONT_TEXT, TEMPLATE_SCENES, TITLE_TEXT } from './look-samples.mjs';

const run = promisify(execFile);
const FOLDER = 'src/ui/public/looks';
const AT_ONCE = 3;

/** A plain background on which white, dark and coloured text are all readable. */
const GROUND = 'gradients=s=1280x720:r=30:speed=0.00001:c0=0xa9b3c0:c1=0x6d7683:x0=0:y0=0:x1=1280:y1=720';
const GROUND_SECONDS = 6;

const ffmpeg = (...args) => run('ffmpeg', ['-v', 'error', '-y', ...args]);

/** Seconds for which a text stays visible after its last word. */
const REST_SECONDS = 0.7;

/** A caption that begins with the film has no entrance, so words begin slightly later. */
const LEAD_SECONDS = 0.1;

/** Returns times for the words of a text, as a calm speaker would say them. */
function spoken(text) {
  let at = LEAD_SECONDS;
  const words = text.split(' ').map((word, index) => {
    const start = at;
    at += 0.16 * word.length + 0.1;
    return { index, text: word, start, end: at - 0.04, p: 1 };
  });
  words.at(-1).end = at + REST_SECONDS;
  return { words, start: LEAD_SECONDS, end: at + REST_SECONDS };
}

/** Returns the film of one sentence. The commands in `after` give the clip its look. */
async function filmOf({ name, source, says, title, after }) {
  const { words, start, end } = says;
  const clipId = 'clip';
  const sentence = {
    index: 0,
    text: words.map(({ text }) => text).join(' '),
    start,
    end,
    wordStart: 0,
    wordEnd: words.length - 1,
  };
  const sourceStart = Math.max(0, start - LEAD_SECONDS);
  const cut = { id: 'cut', sourceStart, sourceEnd: end + 0.1 };
  const project = [
    {
      type: 'set-source',
      source: {
        path: source,
        name,
        fingerprint: '',
        playbackUrl: '',
        durationSeconds: end + 1,
        width: 1920,
        height: 1080,
      },
    },
    { type: 'set-transcript', transcript: { language: 'ko', words, sentences: [sentence] } },
    { type: 'add-clip', clipId, title: name, segments: [cut] },
    ...(title ? [{ type: 'set-title', clipId, title: { line1: title[0], line2: title[1] } }] : []),
    ...after.map((command) => ({ clipId, ...command })),
    { type: 'set-design', clipId, design: { endFade: false, renderQuality: 'hd' } },
  ].reduce(app.applyCommand, app.emptyProject('looks', 'looks', ''));

  const stem = join(work, name);
  await writeFile(`${stem}.json`, JSON.stringify(app.buildPayload(project, clipId)));
  await run(process.execPath, [
    ...['build/core/main.mjs', `--qx-user-data-dir=${stem}`],
    ...[`--qx-render-payload=${stem}.json`, `--qx-render-out=${stem}.mp4`],
  ]);
  return {
    path: `${stem}.mp4`,
    /** Seconds into the film at which the last word has been said and all animations have ended. */
    settled: words.at(-1).start - sourceStart + 0.25,
    seconds: end - sourceStart,
  };
}

/** Adds a font of the catalogue to the user's fonts that the film with this name is drawn with. */
async function giveFont(name, id) {
  const { source } = app.FONT_CATALOG.find((row) => row.id === id);
  const bytes = await readFromPackage(source);
  await mkdir(join(work, name, 'fonts'), { recursive: true });
  await writeFile(join(work, name, 'fonts', `${id}.ttf`), app.decodeWoff2(bytes)?.sfnt ?? bytes);
}

const BITEXACT = ['-map_metadata', '-1', '-fflags', '+bitexact', '-flags:v', '+bitexact'];

const saveStill = ({ path, settled }, view, file, quality = 80) =>
  ffmpeg(
    ...['-ss', settled.toFixed(3), '-i', path, '-frames:v', '1', '-vf', view],
    ...[
      '-c:v',
      'libwebp',
      '-quality',
      String(quality),
      '-compression_level',
      '6',
      ...BITEXACT,
      `${file}.webp`,
    ],
  );

const saveLoop = ({ path, seconds }, view, file, crf) =>
  ffmpeg(
    ...[
      '-i',
      path,
      '-t',
      seconds.toFixed(3),
      '-an',
      '-vf',
      `fps=20,${view}`,
      '-c:v',
      'libvpx-vp9',
      '-crf',
      String(crf),
      '-b:v',
      '0',
    ],
    ...['-row-mt', '1', '-deadline', 'good', '-cpu-used', '1', '-g', '200', ...BITEXACT, `${file}.webm`],
  );

/** The layout's own place for captions, at which the next two views look. */
const LOW_CAPTIONS = { captionOffsetY: 0 };
/** The areas of a 720×1280 film that show its captions and its titles. */
const CAPTION_VIEW = 'crop=480:270:120:948,scale=320:180:flags=area';
const COLOUR_VIEW = 'crop=360:240:180:919,scale=240:160:flags=area';
/** The area of a caption on black, below the video. */
const FONT_VIEW = 'crop=448:64:44:888,scale=336:48:flags=area';
const TITLE_VIEW = 'crop=640:360:40:30,scale=320:180:flags=area';
const FRAME_VIEW = 'scale=270:480:flags=area';

const KINDS = {
  templates: {
    items: () => app.BUILT_IN_TEMPLATES.map((template) => ({ ...template, id: template.id.slice(8) })),
    async draw({ id, ...template }, file) {
      const [sample, text, title, keyword] = TEMPLATE_SCENES[id];
      const transcript = JSON.parse(await readFile(`assets/sample/${sample}-transcript.json`, 'utf8'));
      const sentence = transcript.sentences.find((each) => each.text === text);
      if (!sentence) throw new Error(`nobody says “${text}” in ${sample}`);
      const words = transcript.words
        .slice(sentence.wordStart, sentence.wordEnd + 1)
        .map((word, index) => ({ ...word, index }));
      const film = await filmOf({
        name: id,
        source: join(work, `${sample}.mp4`),
        says: { ...sentence, words },
        title,
        after: [
          { type: 'apply-template', template: { id: `builtin-${id}`, ...template } },
          ...(keyword ? [{ type: 'toggle-emphasis', keywordId: 'one', text: keyword, color: 'yellow' }] : []),
        ],
      });
      await saveStill(film, FRAME_VIEW, file);
      await saveLoop(film, FRAME_VIEW, file, 44);
    },
  },
  captions: {
    items: () => app.CAPTION_PRESETS,
    async draw(preset, file) {
      const design = { ...LOW_CAPTIONS, ...app.captionPresetPatch(preset) };
      const says = spoken(CAPTION_TEXT);
      const film = await filmOf({
        name: preset.id,
        source: ground,
        says,
        after: [{ type: 'set-design', design }],
      });
      await saveLoop(film, CAPTION_VIEW, file, 40);
    },
  },
  titles: {
    items: () => app.TITLE_LOOKS,
    async draw({ id, patch, font }, file) {
      if (font) await giveFont(`title-${id}`, font.id);
      // Enlarges titles slightly, so that their differences are visible in the small picture.
      const title = { ...patch, scale: 1.25 * (patch.scale ?? 100) };
      const after = [{ type: 'set-title', title }];
      const says = spoken(CAPTION_TEXT);
      const film = await filmOf({ name: `title-${id}`, source: ground, says, title: TITLE_TEXT, after });
      await saveStill(film, TITLE_VIEW, file);
    },
  },
  colours: {
    items: () => Object.entries(app.CAPTION_COLOR_SAMPLES).map(([id, { color }]) => ({ id, color })),
    async draw({ id, color }, file) {
      const design = {
        ...LOW_CAPTIONS,
        captionColor: color,
        captionScale: 1.6,
        captionFontPreset: 'pretendard-black',
      };
      const says = spoken(COLOUR_TEXT);
      const after = [{ type: 'set-design', design }];
      await saveStill(await filmOf({ name: `colour-${id}`, source: ground, says, after }), COLOUR_VIEW, file);
    },
  },
  fonts: {
    items: () => app.FONT_PRESET_ORDER.map((id) => ({ id })),
    async draw({ id }, file) {
      const design = { layout: 'original-fit', captionFontPreset: id, captionAlign: 'left' };
      const says = spoken(FONT_TEXT);
      const after = [{ type: 'set-design', design }];
      await saveStill(await filmOf({ name: `font-${id}`, source: ground, says, after }), FONT_VIEW, file);
    },
  },
};

process.chdir(fileURLToPath(new URL('..', import.meta.url)));
const [wantedKind, ...wantedIds] = process.argv.slice(2);
const work = await mkdtemp(join(tmpdir(), 'looks-'));
const ground = join(work, 'ground.mp4');
await buildApplication();
const app = await loadAppModules(`
  export { BUILT_IN_TEMPLATES } from './src/shared/project/looks/templates.ts';
  export { applyCommand } from './src/shared/project/project-reducer.ts';
  export { emptyProject } from './src/shared/project/project-types.ts';
  export { buildPayload } from './src/shared/project/build-payload.ts';
  export { FONT_PRESET_ORDER } from './src/media/shorts-font-presets.ts';
  export { FONT_CATALOG } from './src/media/fonts/font-catalog.ts';
  export { decodeWoff2 } from './src/media/fonts/woff2/decode.ts';
  export { CAPTION_COLOR_SAMPLES } from './src/ui/editor/looks/look-colours.ts';
  export { CAPTION_PRESETS, captionPresetPatch } from './src/ui/editor/looks/caption-presets.ts';
  export { TITLE_LOOKS } from './src/ui/editor/looks/title-looks.ts';
`);
try {
  await ffmpeg(
    ...['-f', 'lavfi', '-i', `${GROUND}:d=${GROUND_SECONDS}`, '-f', 'lavfi', '-i', 'anullsrc'],
    ...['-t', String(GROUND_SECONDS), '-pix_fmt', 'yuv420p', ground],
  );
  // Copies the samples, since the renderer saves measurements next to a video.
  for (const sample of new Set(Object.values(TEMPLATE_SCENES).map(([name]) => name)))
    await copyFile(`assets/sample/${sample}.mp4`, join(work, `${sample}.mp4`));
  for (const [kind, { items, draw }] of Object.entries(KINDS)) {
    if (wantedKind && kind !== wantedKind) continue;
    const folder = join(FOLDER, kind);
    await mkdir(folder, { recursive: true });
    const left = items().filter(({ id }) => wantedIds.length === 0 || wantedIds.includes(id));
    const drawRest = async () => {
      for (let item = left.shift(); item; item = left.shift()) await draw(item, join(folder, item.id));
    };
    await Promise.all(Array.from({ length: AT_ONCE }, drawRest));
    console.log(`${kind} lie in ${folder}`);
  }
} finally {
  await rm(work, { recursive: true, force: true });
}
