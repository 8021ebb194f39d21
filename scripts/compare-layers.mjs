// Measures how much the paused stage differs from the film, for every kind of layer, animation and blend mode, and for
// video cards and person looks. Layers without text are also compared with the still.
//   node scripts/compare-layers.mjs [WORD]     only clips whose name contains the word
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { argv, chdir } from 'node:process';
import { setTimeout as pause } from 'node:timers/promises';
import { fileURLToPath } from 'node:url';
import { loadAppModules } from './app-modules.mjs';
import { buildApplication } from './build.mjs';
import { runApplication } from './running-app.mjs';

/**
 * The largest accepted differences: the mean in levels of 255, and the displacement of an edge in pixels of the film.
 */
const GOAL = { mean: 3, reach: 2 };
/** How often to compare again, since pictures load a moment after the playhead has moved. */
const TRIES = 6;

const CLIPS = {
  upright: [{ aspect: '9:16' }],
  wide: [{ aspect: '16:9' }],
  'cut and fast': [{ aspect: '9:16', speed: 1.25 }, true],
};

/** Covers every option of the video card and every look for persons. */
const CARDS = {
  'round, blur': { videoCard: { round: true }, personBlur: { mode: 'blur', amount: 100 } },
  'border, dim': { videoCard: { border: 'auto' }, personBlur: { mode: 'dim', amount: 80 } },
  'soft, mono': { videoCard: { soft: true }, personBlur: { mode: 'mono', amount: 100 } },
  glass: { videoCard: { frame: 'glass' } },
  phone: { videoCard: { frame: 'phone' } },
};
const CARD_GROUND = { layout: 'original-fit', background: { kind: 'color', color: 'ivory' } };
/**
 * Small text layers, since the script stops a clip at each of its layers. The second one lies within the transition.
 */
const CARD_MOMENTS = Object.fromEntries(
  ['at 0.3 s', 'at 0.8 s', 'at 1.3 s'].map((name) => [
    name,
    { kind: 'text', text: '가', x: 0.1, y: 0.05, size: 40 },
  ]),
);

chdir(fileURLToPath(new URL('..', import.meta.url)));
await buildApplication();
const app = await loadAppModules(`
  export * from './test/layer-frames.ts';
  export * from './test/film-frame.ts';
  export * from './test/sea-editor.ts';
  export { fingerprintFile } from './src/projects/fingerprint.ts';
  export { projectDir } from './src/projects/project-id.ts';
  export { MASK_DIR } from './src/vision/masks/person-mask.ts';
  export { writeDiscMask } from './src/vision/testing/disc-mask.ts';
  export { buildPayload } from './src/shared/project/build-payload.ts';
`);
const folder = mkdtempSync(join(tmpdir(), 'compare-layers-'));
const { page, quit } = await runApplication(
  join(folder, 'data'),
  `--qx-smoke-output-dir=${join(folder, 'saved')}`,
);

const isNear = ({ mean, reach }) => mean <= GOAL.mean && reach <= GOAL.reach;
const told = (far) =>
  `${far.mean.toFixed(2).padStart(6)} ${String(far.reach).padStart(3)} px${isNear(far) ? '  ' : ' !'}`;

async function settledDistance(url, frame) {
  for (let tries = 1; ; tries += 1) {
    await pause(400);
    const far = await app.distanceToFilm(page, url, frame);
    if (isNear(far) || tries === TRIES) return far;
  }
}

async function stillOf(payload, frame) {
  const second = (frame * (payload.speed ?? 1)) / 30;
  const still = await page.evaluate(
    async (payload, second) => {
      const { stage } = qxDesktop.shorts;
      const span = (await stage.captions(payload)).timeMap.spans.findLast(
        ({ outputStart }) => outputStart <= second,
      );
      return stage.backdrop({
        payload,
        sourceSecond: span.sourceStart + second - span.outputStart,
        large: true,
      });
    },
    payload,
    second,
  );
  return still.frameUrl;
}

try {
  const clips = [
    ...Object.entries(app.layerCases(join(folder, 'data'))),
    ...Object.entries(CARDS).map(([name, card]) => [
      `card ${name}`,
      CARD_MOMENTS,
      { ...CARD_GROUND, ...card },
    ]),
  ]
    .flatMap(([group, cases, design]) =>
      Object.entries(CLIPS).map(([name, [look, hasGaps]]) => [
        `${group}, ${name}`,
        cases,
        { ...design, ...look },
        hasGaps,
      ]),
    )
    .filter(([name]) => name.includes(argv[2] ?? ''));
  // Without a graphics card, the browser shows saturated blue 12 levels too weak in videos, but not in stills.
  const lessBlue = ['-vf', 'lutyuv=u=128+(val-128)/8'];
  const video = app.makeVideo(join(folder, 'sea.mp4'), ...lessBlue, '-preset', 'ultrafast', '-crf', '12');
  const project = await app.openEditor({ page }, video, ...clips.flatMap((clip) => app.clipOfCases(...clip)));
  const mask = { start: 0, end: 4, fps: 30, frames: 120, width: 640, height: 360 };
  app.writeDiscMask(
    join(app.projectDir(join(folder, 'data', 'projects'), project.id), app.MASK_DIR),
    { ...mask, fingerprint: await app.fingerprintFile(video) },
    '4*N+80',
  );
  // At this scale the stage has exactly the film's pixels.
  await page.setViewport({ width: 1440, height: 1000, deviceScaleFactor: 2.5 });
  for (const [name, , , hasGaps] of clips) {
    console.log(`\n${name.padEnd(36)}film            still`);
    const film = await app.filmOf(page, project, name);
    for await (const { layer, frame } of app.eachLayer(page, project, name)) {
      const far = await settledDistance(film.outputUrl, frame);
      // Stills can't be compared during a transition, which they don't show.
      const isPassing = hasGaps && Math.round(layer.from * 2) === 1;
      const hasStill = !isPassing && ['image', 'video', 'blur'].includes(layer.kind);
      const still = hasStill && (await stillOf(app.buildPayload(project, name), frame));
      console.log(
        `  ${layer.id.padEnd(32)}${told(far)} ${still ? told(await app.distanceToFilm(page, still, null)) : ''}`,
      );
    }
  }
} finally {
  await quit();
  rmSync(folder, { recursive: true, force: true });
}
process.exit();
