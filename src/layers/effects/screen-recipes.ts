/** Effects that cover the whole frame. A texture is one event with many shapes. */
import type { OverlayEffect } from '#shared/project/looks/effect-catalogue.ts';
import {
  type Drawing,
  drawing,
  durationMs,
  flicker,
  ON_FRAME,
  type Part,
  type Recipe,
  type Scene,
  VARIANTS,
} from './effect-drawing.ts';
import { repeating } from './particle-motions.ts';
import {
  along,
  bolt,
  boxAt,
  circle,
  ellipse,
  ellipseReverse,
  frameBand,
  outline,
  polygon,
  star,
  times,
  whole,
  type XY,
} from './shapes.ts';

const [WHITE, BLACK] = ['#ffffff', '#000000'];
const RAINBOW = ['#ff595e', '#ff924c', '#ffca3a', '#8ac926', '#1982c4', '#6a4c93'];
/**
 * The rainbow's colours without orange.
 */
const PRISM = ['#ff595e', '#ffca3a', '#8ac926', '#1982c4', '#6a4c93'];

/** Radii and movements in shares of the frame; blur in units of the scene. */
const LEAKS = [
  { radii: [0.45, 0.28], from: [0.1, 0.2], to: [0.4, 0.35], color: '#ff8a3d', opacity: 0.38, blur: 140 },
  { radii: [0.4, 0.22], from: [0.95, 0.75], to: [0.7, 0.6], color: '#ff4d8d', opacity: 0.3, blur: 140 },
  { radii: [0.35, 0.14], from: [0.6, -0.05], to: [0.8, 0.12], color: '#ffd23f', opacity: 0.3, blur: 120 },
] as const;
/**
 * Shares of the frame. `rec` also reads each pair as two flags, right and bottom, so the values
 * must stay 0 or 1.
 */
const CORNERS: XY[] = [
  [0, 0],
  [1, 0],
  [0, 1],
  [1, 1],
];
/**
 * The four corners and the middles of the left and right edges.
 */
const BURNS: XY[] = [...CORNERS, [0, 0.5], [1, 0.5]];
/** In units of the scene. */
const SHAKES: XY[] = [
  [0, 0],
  [10, -8],
  [-9, 7],
];

/**
 * Serves for radii as well as places. The two shares refer to different sides, so equal shares
 * give an ellipse unless the frame is square.
 */
const ofFrame = ({ W, H }: Scene, [x, y]: XY): XY => [x * W, y * H];
const anywhere = ({ random, W, H }: Scene): XY => [random() * W, random() * H];
const full = ({ W, H }: Scene) => boxAt(0, 0, W, H);
/**
 * Joins all shapes into one path, so that a texture of many pieces costs a single event.
 */
const figures = (count: number, make: (index: number) => string) => times(count, make).join(' ');

/** Heights are in units of the scene. */
const strips = ({ W, H, U }: Scene, height: number, every: number) =>
  figures(Math.ceil(H / (every * U)), (i) => boxAt(0, i * every * U, W, height * U));

const specks = (scene: Scene, count: number, least: number, more: number) =>
  figures(count, () => {
    // Each speck takes three random numbers: x, y, then side. The place is its corner, so a speck
    // may stick out slightly at the right or lower edge.
    const [x, y] = anywhere(scene);
    const side = (least + more * scene.random()) * scene.U;
    return boxAt(x, y, side, side);
  });

/** Three drawings of the whole frame that alternate. */
function takingTurns(
  scene: Scene,
  stepMs: number,
  make: (variant: number) => Omit<Drawing, 'pos' | 'move'>,
): Part[] {
  return times(VARIANTS, (variant) => {
    const spec = make(variant);
    // `flicker` gets the drawing's own opacity, since the turns it writes set the visibility. The
    // turns follow the tags of `make`, which therefore stay in effect, such as the white outline
    // of `electric`.
    const turns = flicker(variant, durationMs(scene), { stepMs, opacity: spec.opacity });
    return drawing({ ...ON_FRAME, ...spec, tags: (spec.tags ?? '') + turns });
  });
}

/** A text like those in a camera's viewfinder. */
const label = ({ U }: Scene, an: number, [x, y]: XY, edge: string, text: string): Part => ({
  text: `${whole`{\\an${an}\\pos(${x},${y})\\fnPretendard\\fs${44 * U}`}\\b1\\1c&HFFFFFF&${edge}}${text}`,
});

export const SCREEN_RECIPES = {
  vignette({ W, H, U }) {
    // The hole touches the upper and lower edges and reaches past the sides by 0.12 W, so the
    // corners darken most and the blur does the rest. The sheet's wide margin keeps its blurred
    // outer edge out of the frame.
    const path = `${boxAt(-0.2 * W, -0.2 * H, 1.4 * W, 1.4 * H)} ${ellipseReverse(W / 2, H / 2, 0.62 * W, 0.5 * H)}`;
    return [drawing({ ...ON_FRAME, path, color: BLACK, opacity: 0.78, blur: 80 * U, fade: [300, 300] })];
  },

  'light-leak': (scene) =>
    LEAKS.map(({ radii, from, to, color, opacity, blur }) =>
      drawing({
        move: [ofFrame(scene, from), ofFrame(scene, to)],
        path: ellipse(...ofFrame(scene, radii)),
        color,
        opacity,
        blur: blur * scene.U,
        fade: [500, 500],
      }),
    ),

  film(scene) {
    const { random, W, H, U } = scene;
    const wobble = () => (random() - 0.5) * 20;
    const scratch = () => {
      const x = random() * W;
      // The two lower corners wobble independently, so a scratch leans and also changes its width
      // on the way down.
      return polygon([x, 0], [x + 2 * U, 0], [x + 2 * U + wobble(), H], [x + wobble(), H]);
    };
    return [
      drawing({ ...ON_FRAME, path: full(scene), color: '#704214', opacity: 0.16, fade: [200, 200] }),
      ...takingTurns(scene, 120, (variant) => ({
        path: `${figures(3, scratch)} ${specks(scene, 10, 2, 5)}`,
        color: variant === 1 ? BLACK : '#f5f5f5',
        opacity: 0.55,
      })),
    ];
  },

  vhs(scene) {
    const { random, W, H, U } = scene;
    const band = figures(18, () => {
      const [x, width] = [random() * W, (40 + 200 * random()) * U];
      // Dashes start at most 50 units down and are 4 high, so the band is at most 54 high. Its
      // move ends at -60 units, which takes it fully past the upper edge.
      return boxAt(x, random() * 50 * U, width, 4 * U);
    });
    const play = polygon([0, 0], [34 * U, 20 * U], [0, 40 * U]);
    return [
      drawing({ ...ON_FRAME, path: strips(scene, 2, 6), color: BLACK, opacity: 0.18 }),
      drawing({
        an: 7,
        move: [
          [0, H],
          [0, -60 * U],
        ],
        path: band,
        color: WHITE,
        opacity: 0.45,
        blur: 1,
      }),
      drawing({ an: 7, pos: [60 * U, 110 * U], path: play, color: WHITE, opacity: 0.9 }),
      label(scene, 7, [110 * U, 106 * U], '\\bord2\\3c&H000000&\\3a&H60&', 'PLAY'),
    ];
  },

  glitch(scene) {
    const { random, W, H, U } = scene;
    const bar = () => {
      const [y, height] = [random() * H, (6 + 40 * random()) * U];
      // A bar starts in the left 40% and is 30% to 100% of W wide, so some bars run past the right
      // edge.
      return boxAt(random() * 0.4 * W, y, W * (0.3 + 0.7 * random()), height);
    };
    // Indexed by the variant without a check, so there must be a colour for each of the drawings
    // that alternate.
    const colors = ['#00e5ff', '#ff00d4', WHITE];
    return takingTurns(scene, 70, (variant) => ({
      path: figures(7, bar),
      color: colors[variant]!,
      opacity: 0.55,
    }));
  },

  scanlines: (scene) => [
    drawing({ ...ON_FRAME, path: strips(scene, 1.5, 4), color: BLACK, opacity: 0.22, fade: [200, 200] }),
  ],

  flash(scene) {
    const { from, to, tint } = scene;
    // Holds the full colour for 80 ms, then fades for 520, which makes up the 0.6 seconds. A
    // shorter scene ends the flash early.
    return [
      drawing(
        { ...ON_FRAME, path: full(scene), color: tint, fade: [0, 520] },
        from,
        Math.min(to, from + 0.6),
      ),
    ];
  },

  rainbow: ({ W, H, U }) =>
    RAINBOW.map((color, i) => {
      // Based on the shorter side. On a wide frame, an arc based on the width would be invisible above the corners.
      const outer = 0.62 * Math.min(W, H) - 26 * U * i;
      // 24 steps of 7.5 degrees from the left over the top to the right; angles from 180 to 360
      // degrees are the upper half, as y grows downwards.
      const arc = (radius: number) => times(25, (k) => along(Math.PI + (k / 24) * Math.PI, radius));
      // The inner arc runs backwards, so the outline returns along it and closes the band. Its
      // radius equals the outer radius of the next colour, so bands touch without overlapping.
      const path = outline([...arc(outer), ...arc(outer - 26 * U).reverse()]);
      return drawing({
        an: 7,
        pos: [W / 2, (W > H ? 0.75 : 0.42) * H],
        path,
        color,
        opacity: 0.32,
        blur: 6 * U,
        fade: [600, 600],
      });
    }),

  rec(scene) {
    const { W, H, U } = scene;
    const [margin, arm, thick] = [50 * U, 90 * U, 8 * U];
    // An L for the upper left corner, measured from the margin inwards. The other three are
    // mirrored from it.
    const bracket: XY[] = [
      [0, 0],
      [arm, 0],
      [arm, thick],
      [thick, thick],
      [thick, arm],
      [0, arm],
    ];
    // Measures from the near edge or back from the far one: with W 1080, a margin of 50 and a
    // length of 90, x is 140 on the left and 940 on the right.
    const inward = (far: number, side: number, length: number) =>
      far ? side - margin - length : margin + length;
    const corners = CORNERS.map(([right, bottom]) =>
      polygon(...bracket.map(([x, y]): XY => [inward(right, W, x), inward(bottom, H, y)])),
    );
    // Only the first of two turns is drawn, so the dot is on for half a second and off for half a
    // second.
    const blink = flicker(0, durationMs(scene), { stepMs: 500, variants: 2 });
    return [
      drawing({ ...ON_FRAME, path: corners.join(' '), color: WHITE, opacity: 0.9 }),
      drawing({
        pos: [margin + 60 * U, margin + 70 * U],
        path: circle(16 * U),
        color: '#ff3b30',
        tags: blink,
      }),
      label(scene, 4, [margin + 90 * U, margin + 70 * U], '\\bord0', 'REC'),
    ];
  },

  grain: (scene) =>
    takingTurns(scene, 60, (variant) => ({
      path: specks(scene, 160, 1.5, 2.5),
      color: variant === 1 ? BLACK : WHITE,
      opacity: 0.35,
    })),

  'film-burn': (scene) =>
    BURNS.map((spot, i) => {
      const { random, W, H, U } = scene;
      const [x, y] = ofFrame(scene, spot);
      const opacity = 0.7;
      // Each glow drifts a quarter of the way to the middle across and 12% of it down or up; those
      // halfway up the sides move only sideways. With six spots and three turns, spots three apart
      // in the list flicker together, such as the upper left and lower right corners.
      return drawing({
        move: [
          [x, y],
          [x + (W / 2 - x) * 0.25, y + (H / 2 - y) * 0.12],
        ],
        path: ellipse(W * (0.5 + 0.15 * random()), H * (0.22 + 0.08 * random())),
        color: i % 2 ? '#ffb703' : '#ff5a1f',
        opacity,
        blur: 80 * U,
        fade: [300, 400],
        tags: flicker(i % VARIANTS, durationMs(scene), { stepMs: 140, opacity }),
      });
    }),

  electric(scene) {
    const { random, W, H, U, tint } = scene;
    const strike = () => {
      const x = random() * W;
      // Starts 10 units above the frame, so the bolt's blunt end is hidden, and ends between 40%
      // and 100% of the height, at most 0.3 W to either side. `bolt` takes further random numbers
      // for its jags.
      return bolt([x, -10 * U], [x + (random() - 0.5) * 0.6 * W, H * (0.4 + 0.6 * random())], 4 * U, random);
    };
    const look = { color: tint, border: 4 * U, blur: 3 * U, tags: '\\3c&HFFFFFF&' };
    return takingTurns(scene, 70, () => ({ ...look, path: figures(3, strike) }));
  },

  'frost-frame'({ random, W, H, U }) {
    const fade = [400, 400] as const;
    const inset = 30 * U;
    const crystals = times(8, (i) => {
      // One number per crystal serves as the share along whichever edge is chosen. The index runs
      // round the edges twice, so each gets two crystals.
      const way = random();
      const onEdges: XY[] = [
        [way * W, inset],
        [W - inset, way * H],
        [way * W, H - inset],
        [inset, way * H],
      ];
      const path = star((40 + 30 * random()) * U, 6, 0.25);
      return drawing({ pos: onEdges[i % 4]!, path, color: WHITE, opacity: 0.9, fade });
    });
    const path = frameBand(W, H, 70 * U);
    return [drawing({ ...ON_FRAME, path, color: '#e6f6ff', opacity: 0.75, blur: 40 * U, fade }), ...crystals];
  },

  'light-sweep'(scene) {
    const { W, H, U, tint } = scene;
    // Has no times of its own, so every sweep reuses it. A sweep lasts 1.2 of every 1.4 seconds,
    // which leaves a short pause.
    const band: Drawing = {
      an: 7,
      move: [
        [-0.6 * W, 0],
        [1.1 * W, 0],
      ],
      path: polygon([0, 0], [0.18 * W, 0], [0.18 * W + 0.35 * H, H], [0.35 * H, H]),
      color: tint,
      opacity: 0.5,
      blur: 30 * U,
      fade: [150, 250],
    };
    return repeating(scene, { every: 1.4, lasts: 1.2 }, (start, end) => [drawing(band, start, end)]);
  },

  prism: (scene) =>
    PRISM.map((color, i) =>
      drawing({
        move: [
          ofFrame(scene, [0.05 + 0.08 * i, 0.1 + 0.05 * i]),
          ofFrame(scene, [0.25 + 0.08 * i, 0.2 + 0.05 * i]),
        ],
        path: ellipse(...ofFrame(scene, [0.32, 0.05])),
        color,
        opacity: 0.3,
        rot: [-30, -26],
        blur: 50 * scene.U,
        fade: [500, 500],
      }),
    ),

  'shake-frame': (scene) =>
    takingTurns(scene, 70, (variant) => {
      const { W, H, U } = scene;
      // The largest shift is 10 units and the band reaches 46 outside the frame, so no gap opens
      // at the edge. The visible border varies between 36 and 56 units.
      const [x, y] = SHAKES[variant]!;
      return { path: frameBand(W, H, 46 * U, [x * U, y * U]), color: BLACK, opacity: 0.85 };
    }),

  'old-paper'(scene) {
    const { random, W, H, U } = scene;
    const fade = [300, 300] as const;
    // Shared by the ten stains; each adds only its place and a radius of 30 to 110 units.
    const stain = { color: '#7a5230', opacity: 0.12, blur: 30 * U, fade };
    return [
      drawing({ ...ON_FRAME, path: full(scene), color: '#c8a165', opacity: 0.22, fade }),
      drawing({
        ...ON_FRAME,
        path: frameBand(W, H, 60 * U),
        color: '#5c3d1e',
        opacity: 0.35,
        blur: 70 * U,
        fade,
      }),
      ...times(10, () => drawing({ ...stain, pos: anywhere(scene), path: circle((30 + 80 * random()) * U) })),
    ];
  },
} satisfies Partial<Record<OverlayEffect, Recipe>>;
