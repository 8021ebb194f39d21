// Makes clips that show one layer after another, and measures how much the stage differs from the film for each.
import { execFileSync } from 'node:child_process';
import { mkdirSync } from 'node:fs';
import { join } from 'node:path';
import type { Page } from 'puppeteer-core';
import type { EditCommand } from '#shared/project/edit-commands.ts';
import { BLEND_CHAINS, type BlendMode } from '#shared/project/layers/blend-modes.ts';
import {
  type Design,
  IMAGE_LAYER_ANIMS,
  type Layer,
  type LayerKind,
  type Project,
} from '#shared/project/project-types.ts';

/** Frames for each layer. The tests compare the frame 10 frames in, which exists in the film at both speeds. */
const FRAMES = 15;
const INTO = 10;
/** Layers start this much late, or the `shake` animation would be at its resting position in the compared frame. */
const LATE_SECONDS = 0.02;

type Untimed<Kind> = Kind extends Layer ? Omit<Kind, 'id' | 'from' | 'to'> : never;
type LayerCases = Record<string, Untimed<Layer>>;

/**
 * Returns a layer for every kind, animation and blend mode, and creates their files in the library of a data folder.
 */
export function layerCases(userDataDir: string): { kinds: LayerCases; moves: LayerCases; modes: LayerCases } {
  mkdirSync(join(userDataDir, 'assets'), { recursive: true });
  const file = (name: string, source: string, ...args: string[]) => {
    const path = join(userDataDir, 'assets', name);
    execFileSync('ffmpeg', ['-v', 'error', '-y', '-f', 'lavfi', '-i', source, ...args, path]);
    return path;
  };
  const moving = (rate: number, seconds: number) =>
    `color=white:s=320x180:r=${rate}:d=${seconds}[white];color=0x303030:s=60x60[dot];[white][dot]overlay=x=20+t*160:y=30:shortest=1,gblur=sigma=2`;
  const marked = 'color=white:s=300x200,drawbox=x=20:y=20:w=110:h=70:c=0x806040:t=fill,gblur=sigma=2';
  const place = { x: 0.3, y: 0.3, w: 0.3 };
  const image = { ...place, kind: 'image', path: file('marked.png', marked, '-frames:v', '1') } as const;
  const fast = ['-pix_fmt', 'yuv420p', '-preset', 'ultrafast'];
  const video = {
    ...place,
    kind: 'video',
    path: file('dot.mp4', moving(24, 2), ...fast),
    start: 0.5,
  } as const;
  const at = { x: 0.5, y: 0.4 };
  const kinds: { [Kind in LayerKind]: Record<string, Untimed<Extract<Layer, { kind: Kind }>>> } = {
    image: {
      picture: image,
      'round, flipped, half clear': { ...image, round: true, flip: true, opacity: 0.6 },
      'filled picture': { ...image, fill: true },
      sticker: {
        ...image,
        path: file('dot.png', moving(25, 0.24), '-f', 'apng'),
        animated: { frames: 6, fps: 25, seconds: 0.24 },
      },
    },
    video: {
      video,
      'filled video': { ...video, fill: true },
      'video that has ended': { ...video, start: 1.9 },
      'video that the page cannot play': {
        ...video,
        path: file('old.mp4', moving(30, 2), '-c:v', 'mpeg4', '-q:v', '2'),
      },
    },
    blur: {
      mosaic: { ...place, kind: 'blur', h: 0.25 },
      'strong mosaic': { kind: 'blur', x: 0.02, y: 0.45, w: 0.96, h: 0.16, strength: 3 },
      'mosaic in the source': {
        ...place,
        kind: 'blur',
        h: 0.25,
        hides: [{ start: 0, end: 10, x: 0.36, y: 0.6, w: 0.15, h: 0.25, strength: 2, dx: 0.15 }],
      },
    },
    text: { text: { ...at, kind: 'text', text: '바다에서', size: 90, box: 'ink', align: 'center' } },
    rank: { rank: { kind: 'rank', x: 0.08, y: 0.2, items: [{ label: '바다', value: 9 }, { label: '산' }] } },
    effect: { effect: { ...at, kind: 'effect', effect: 'burst', color: 'white' } },
    motion: { motion: { ...at, kind: 'motion', template: 'shout', lines: ['우와'] } },
  };
  return {
    kinds: Object.assign({}, ...Object.values(kinds)),
    moves: Object.fromEntries(IMAGE_LAYER_ANIMS.map((anim) => [anim, { ...image, anim }])),
    modes: Object.fromEntries(
      (Object.keys(BLEND_CHAINS) as BlendMode[]).map((blend) => [
        blend,
        { ...at, kind: 'effect', effect: 'burst', color: '#c09050', blend },
      ]),
    ),
  };
}

/** With `gaps`, a pause is cut out after the first layer, and a transition joins both sides. */
export function clipOfCases(clipId: string, cases: LayerCases, design: Design, gaps = false): EditCommand[] {
  const seconds = FRAMES / 30;
  const layers = Object.entries(cases).map(
    ([id, layer], place) =>
      ({ ...layer, id, from: place * seconds + LATE_SECONDS, to: (place + 1) * seconds - 0.04 }) as Layer,
  );
  // Leaves room for the film's fade-out.
  const length = layers.length * seconds + 1;
  const segments = gaps
    ? [
        { id: `${clipId} 1`, sourceStart: 0, sourceEnd: 2 / 3 },
        { id: `${clipId} 2`, sourceStart: 1, sourceEnd: length + 1 / 3 },
      ]
    : [{ id: `${clipId} 1`, sourceStart: 0, sourceEnd: length }];
  const look: Design = {
    renderQuality: 'hd',
    layout: 'top-gradient',
    captionStyle: 'none',
    ...design,
    layers,
  };
  return [
    { type: 'add-clip', clipId, title: clipId, segments },
    { type: 'set-design', clipId, design: look },
    ...(gaps
      ? [
          {
            type: 'set-segment-transition',
            clipId,
            segmentId: `${clipId} 2`,
            transition: 'slide-left',
          } as const,
        ]
      : []),
  ];
}

/** Opens a clip and pauses at each of its layers. */
export async function* eachLayer(page: Page, project: Project, clipId: string) {
  const { layers = [], speed = 1 } = project.clips.find(({ id }) => id === clipId)!.design;
  if (project.clips.length > 1) {
    await page.locator('::-p-aria(클립)').click();
    await page.locator(`[role="menuitemradio"]::-p-text(${clipId})`).click();
  }
  await page.keyboard.press('Home');
  let frame = 0;
  for (const [place, layer] of layers.entries()) {
    for (; frame < (place * FRAMES + INTO) / speed; frame += 1) await page.keyboard.press('ArrowRight');
    yield { layer, frame };
  }
}
