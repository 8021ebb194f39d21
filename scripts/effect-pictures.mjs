// Draws the moving card and the icon of each effect with the application's own events, over a plain figure:
// node scripts/effect-pictures.mjs [EFFECT…]. They are kept in the repository; run it when an effect has changed.
import { execFile } from 'node:child_process';
import { mkdir, mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { argv } from 'node:process';
import { fileURLToPath } from 'node:url';
import { promisify } from 'node:util';
import { loadAppModules } from './app-modules.mjs';
import { copyFonts } from './fonts.mjs';

const root = fileURLToPath(new URL('..', import.meta.url));
const folder = join(root, 'src/ui/public/looks/effects');

const app = await loadAppModules(`
  export { documentText, layoutResLines } from './src/ass/ass-lines.ts';
  export { EFFECT_STYLE } from './src/layers/effects/effect-drawing.ts';
  export { effectEvents } from './src/layers/effects/effect-events.ts';
  export * from './src/shared/project/looks/effect-catalogue.ts';
  export { tellingSecond } from './src/ui/editor/looks/effects/effect-groups.ts';
`);

const playRes = { x: 1080, y: 1080 };
const SECONDS = 2.4;
const [CARD, ICON] = [144, 96];
const SIDE = 288;
const DARK = { wall: [40, 46, 60], figure: [62, 70, 88] };
/** A lighter ground for effects that darken the picture. */
const LIGHT = { wall: [104, 120, 144], figure: [58, 66, 84] };

/**
 * Returns how an effect is shown on its card. Small specks and marks are enlarged to the share `near` of the frame.
 * Particles are drawn several times to fill the card, and appear after `lead` seconds, when they have spread.
 */
function framingOf(effect) {
  const whole = { ground: 'dark', near: 1, lead: 0, seeds: [1] };
  if (app.COMIC_EFFECTS.includes(effect))
    return { ...whole, near: ['burst', 'shock'].includes(effect) ? 0.75 : 0.5 };
  if (app.PARTICLE_EFFECTS.includes(effect))
    return { ...whole, near: effect === 'fireworks' ? 0.9 : 0.45, lead: 2, seeds: [1, 22, 333] };
  const darkens = ['vignette', 'film', 'scanlines', 'spotlight', 'grain', 'shake-frame', 'old-paper', 'vhs'];
  const near = { grain: 0.25, scanlines: 0.2, 'paint-splash': 0.5, 'energy-ring': 0.7 }[effect] ?? 1;
  return { ...whole, near, ground: darkens.includes(effect) ? 'light' : 'dark' };
}

/** Draws the head and shoulders of a person. */
function groundOf({ wall, figure }) {
  const inside = 'lt(hypot(X/W-0.5,Y/H-0.46),0.16)+lt(hypot((X/W-0.5)/0.33,(Y/H-1)/0.34),1)';
  const channels = [...'rgb'].map((name, at) => `${name}='if(${inside},${figure[at]},${wall[at]})'`);
  return `color=s=${2 * SIDE}x${2 * SIDE},format=gbrp,geq=${channels.join(':')},scale=${SIDE}:${SIDE}`;
}

const work = await mkdtemp(join(tmpdir(), 'effect-pictures-'));
const ffmpeg = (...args) => promisify(execFile)('ffmpeg', ['-v', 'error', '-y', ...args], { cwd: work });
try {
  await mkdir(folder, { recursive: true });
  await copyFonts(join(work, 'fonts'));
  await ffmpeg('-f', 'lavfi', '-i', groundOf(DARK), '-frames:v', '1', 'dark.png');
  await ffmpeg('-f', 'lavfi', '-i', groundOf(LIGHT), '-frames:v', '1', 'light.png');
  for (const effect of argv.length > 2 ? argv.slice(2) : app.LAYER_EFFECTS) {
    const { ground, near, lead, seeds } = framingOf(effect);
    const to = lead + SECONDS;
    const events = seeds.flatMap((seed) =>
      app.effectEvents({ effect, from: 0, to, y: 0.5, playRes, seed, loop: effect !== 'flash' }),
    );
    const info = app.layoutResLines(playRes);
    await writeFile(
      join(work, 'one.ass'),
      app.documentText(playRes, { info, styles: [app.EFFECT_STYLE], events }),
    );
    const frame = Math.round(SIDE / near);
    const graph = [
      `trim=${lead}:${to},format=gbrp,pad=${frame}:${frame}:-1:-1,ass=one.ass:fontsdir=fonts,crop=${SIDE}:${SIDE},setpts=PTS-STARTPTS,split[a][b]`,
      `[a]scale=${CARD}:${CARD},format=yuv420p[card]`,
      `[b]trim=${app.tellingSecond(effect)},scale=${ICON}:${ICON}[icon]`,
    ];
    await ffmpeg(
      ...['-loop', '1', '-framerate', '20', '-i', `${ground}.png`, '-filter_complex', graph.join(';')],
      ...[
        '-map',
        '[card]',
        '-c:v',
        'libvpx-vp9',
        '-crf',
        '42',
        '-b:v',
        '0',
        '-cpu-used',
        '3',
        '-threads',
        '1',
      ],
      ...['-fflags', '+bitexact', join(folder, `${effect}.webm`)],
      ...[
        '-map',
        '[icon]',
        '-frames:v',
        '1',
        '-c:v',
        'libwebp',
        '-q:v',
        '70',
        join(folder, `${effect}.webp`),
      ],
    );
  }
} finally {
  await rm(work, { recursive: true });
}
