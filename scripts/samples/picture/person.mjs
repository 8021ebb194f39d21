/**
 * People in flat shapes. The origin lies between the shoulders; a head is about 250 high. What moves is in the pose:
 * mouth, eyes, head and hands.
 */
import { at, box, clamp, fill, line, mix, oval, shade } from './pen.mjs';

/**
 * The eyes lie at y 0 and the chin at 124. `drawFace` also clips with this outline, so beard and
 * blush follow it when it changes.
 */
const FACE = 'M-92 -34C-94 -138 94 -138 92 -34C91 40 62 124 0 124C-62 124 -91 40 -92 -34Z';
const TORSO =
  'M-60 -34C-120 -4 -214 8 -252 60C-288 112 -304 330 -316 760H316C304 330 288 112 252 60C214 8 120 -4 60 -34Z';

/** For each hairstyle, the outlines of the hair in front of the face and behind it. */
const HAIR = {
  side: {
    front:
      'M-98 6C-112 -92 -84 -168 6 -170C88 -172 116 -104 98 2C92 -6 90 -30 84 -62C40 -58 -14 -72 -46 -100C-62 -76 -86 -54 -88 -18C-90 -8 -94 0 -98 6Z',
  },
  bob: {
    back: 'M-124 96C-150 -40 -130 -176 0 -178C130 -176 150 -40 124 96C112 128 60 132 0 132C-60 132 -112 128 -124 96Z',
    front:
      'M-112 74C-128 -30 -118 -164 0 -168C118 -164 128 -30 112 74C100 40 96 -10 84 -52C52 -44 -16 -54 -40 -92C-54 -62 -80 -44 -88 -20C-98 10 -100 40 -112 74Z',
  },
  bun: {
    back: 'M-46 -164C-66 -214 -34 -250 6 -248C48 -246 70 -208 46 -164Z M-104 20C-122 -100 -92 -172 0 -172C92 -172 122 -100 104 20Z',
    front:
      'M-99 12C-112 -88 -86 -164 0 -166C86 -164 112 -88 99 12C94 -20 88 -48 66 -76C30 -94 -30 -94 -66 -76C-88 -48 -94 -20 -99 12Z',
  },
  wavy: {
    front:
      'M-100 2C-126 -20 -120 -64 -104 -84C-112 -122 -78 -158 -46 -156C-24 -184 28 -184 44 -162C82 -166 112 -130 104 -92C124 -66 120 -22 100 2C96 -22 92 -42 80 -62C58 -54 40 -66 26 -78C2 -58 -22 -62 -38 -78C-52 -58 -70 -56 -80 -58C-90 -42 -96 -22 -100 2Z',
  },
};

/** For each speech sound, how far the mouth opens, and whether it is wide (positive) or rounded (negative). */
const MOUTHS = {
  a: [1, 0.15],
  '@': [0.78, -0.1],
  o: [0.6, -0.7],
  u: [0.4, -1],
  'u-': [0.3, 0.4],
  i: [0.3, 0.8],
  e: [0.5, 0.55],
  E: [0.62, 0.5],
  m: [0, 0],
  b: [0, 0],
  p: [0, 0],
};
const CONSONANT = [0.24, 0.1];
const SHUT = [0, 0.2];
/** The time that a mouth takes to change its shape. */
const MOVE_SECONDS = 0.08;

/**
 * A pause, or no sound at all, shuts the mouth. `mouthAt` relies on this when it looks before the
 * first sound and gets undefined. Unlisted names that begin with b, m or p close the lips too, and
 * other unlisted ones open them slightly.
 */
function mouthOf(sound) {
  if (!sound || sound.name.startsWith('_')) return SHUT;
  return MOUTHS[sound.name] ?? (/^[bmp]/.test(sound.name) ? MOUTHS.m : CONSONANT);
}

/** Returns the shape of the mouth at a moment. `sounds` are the sounds of this person in order. */
export function mouthAt(sounds, time) {
  // Looks ahead by half of `MOVE_SECONDS`, so that the change is centred on the start of a sound.
  // For a sound at 1.00, `share` is 0 at 0.96, 0.5 at 1.00 and 1 at 1.04.
  const next = sounds.findIndex((sound) => sound.at > time + MOVE_SECONDS / 2);
  // Without a later sound, the last one stays current. Before the first sound, or with an empty
  // list, this is -1, and both shapes become `SHUT`.
  const index = next < 0 ? sounds.length - 1 : next - 1;
  const now = mouthOf(sounds[index]);
  const before = mouthOf(sounds[index - 1]);
  const share = clamp((time + MOVE_SECONDS / 2 - (sounds[index]?.at ?? 0)) / MOVE_SECONDS);
  return { open: mix(before[0], now[0], share), wide: mix(before[1], now[1], share) };
}

function drawMouth(pen, { open, wide }, skin) {
  // Half the width of the mouth. An `a` gives 31 * 1.045 * 1.06, about 34, and a rounded `u` gives
  // 31 * 0.7 * 1.024, about 22.
  const half = 31 * (1 + 0.3 * wide) * (1 + 0.06 * open);
  if (open < 0.08) {
    fill(
      pen,
      `M${-half} -3C${-half / 2} 4 ${half / 2} 4 ${half} -3C${half * 0.6} 19 ${-half * 0.6} 19 ${-half} -3Z`,
      skin.lips,
    );
    return;
  }
  const depth = 10 + 34 * open;
  const rim = `M${-half} -2C${-half / 2} ${-7 - 5 * open} ${half / 2} ${-7 - 5 * open} ${half} -2C${half * 0.72} ${depth} ${-half * 0.72} ${depth} ${-half} -2Z`;
  fill(pen, rim, '#6d2430');
  // Teeth and tongue are larger than the opening, and the clip cuts them to it. The rim is stroked
  // after `restore`, since the clip would hide the outer half of its line.
  pen.save();
  pen.clip(new Path2D(rim));
  box(pen, -half, -16, 2 * half, 16 + 5 * open, 4, '#fff6ee');
  oval(pen, 0, depth * 0.92, half * 0.62, depth * 0.34, '#d9726f');
  pen.restore();
  line(pen, rim, skin.lips, 5);
}

/** Draws a face. `gaze` shifts its features sideways, as when the head turns. */
function drawFace(pen, look, { mouth, blink = 0, brows = 0, gaze = 0 }) {
  const { skin } = look;
  fill(
    pen,
    FACE,
    shade(
      pen,
      [-90, -60, 100, 90],
      [
        [0, skin.light],
        [0.62, skin.base],
        [1, skin.dark],
      ],
    ),
  );
  if (look.beard) {
    pen.save();
    pen.clip(new Path2D(FACE));
    fill(pen, 'M-100 -10C-84 44 -58 58 -36 56C-14 46 14 46 36 56C58 58 84 44 100 -10V140H-100Z', look.beard);
    pen.restore();
  }
  pen.save();
  pen.clip(new Path2D(FACE));
  for (const side of [-1, 1]) oval(pen, side * 54 + gaze * 24, 44, 24, 15, skin.blush);
  pen.restore();
  at(pen, { x: gaze * 24 }, () => {
    for (const side of [-1, 1]) {
      // When the head turns, the eye on the far side appears closer to the nose.
      const x = side * 40 * (1 - 0.12 * Math.max(0, side * gaze));
      // The eye is open at 1 and shut at 0. Below 0.15 pupil and glint are left out, and only the
      // lash line remains, which sinks by up to 11 and flattens.
      const lid = clamp(1 - blink);
      if (lid > 0.15) {
        oval(pen, x + gaze * 3, 0, 9.5, 12 * lid, '#2a1c1e');
        oval(pen, x + gaze * 3 + 3, -4 * lid, 3, 3.4 * lid, '#ffffff');
      }
      const low = (1 - lid) * 11;
      line(pen, `M${x - 15} ${-6 + low}Q${x} ${-17 + low * 1.5} ${x + 15} ${-6 + low}`, '#2a1c1e', 4.5);
      const lift = -38 - 9 * brows;
      line(pen, `M${x - side * 17} ${lift + 3}Q${x} ${lift - 8} ${x + side * 19} ${lift + 4}`, look.brow, 7);
    }
    // The nose moves further than the group around it, by 4 to 9 times `gaze` on top of 24 times,
    // which makes the head seem to turn.
    line(pen, `M${2 + gaze * 4} 10Q${9 + gaze * 9} 28 ${8 + gaze * 6} 34Q2 40 -6 36`, skin.line, 4);
    at(pen, { y: 72 }, () => drawMouth(pen, mouth, skin));
    if (look.glasses) {
      for (const side of [-1, 1])
        line(pen, `M${side * 40 - 28} -2a28 26 0 1 0 56 0a28 26 0 1 0 -56 0`, look.glasses, 4.5);
      line(pen, 'M-12 -6Q0 -13 12 -6', look.glasses, 4.5);
    }
  });
}

function drawClothes(pen, { top }) {
  fill(
    pen,
    TORSO,
    shade(
      pen,
      [-260, 0, 300, 500],
      [
        [0, top.light],
        [0.5, top.base],
        [1, top.dark],
      ],
    ),
  );
  for (const side of [-1, 1])
    line(pen, `M${side * 168} 250C${side * 184} 420 ${side * 192} 560 ${side * 196} 760`, top.dark, 5);
  if (top.kind === 'collar') {
    fill(pen, 'M-62 -36L0 96L62 -36L92 -18L8 148H-8L-92 -18Z', '#f4f1ea');
    fill(pen, 'M-62 -36L0 96L62 -36Z', top.inside ?? '#e9e4da');
  } else if (top.kind === 'round') {
    line(pen, 'M-66 -30C-44 44 44 44 66 -30', top.dark, 13);
  } else {
    fill(pen, 'M-70 -34L-14 60L-44 92L-104 -12Z M70 -34L14 60L44 92L104 -12Z', top.light);
    line(pen, 'M0 66V420', top.dark, 4);
  }
  if (top.apron) {
    fill(pen, 'M-128 170H128L150 760H-150Z', top.apron);
    line(pen, 'M-126 174C-140 90 -120 20 -84 -18M126 174C140 90 120 20 84 -18', top.apron, 20);
  }
}

/** Draws an open hand. With a smaller `count`, only that many fingers are raised. */
export function drawHand(pen, skin, side, count = 4) {
  const up = [-0.34, -0.1, 0.14, 0.4].map((angle) => side * angle);
  for (const [index, angle] of up.entries()) {
    // Fingers from `count` on are short and dark, as if folded: a `count` of 2 gives the lengths
    // 86, 96, 44 and 44. The palm is filled afterwards and covers their roots.
    const length = index < count ? [86, 96, 90, 74][index] : 44;
    const [x, y] = [Math.sin(angle) * length, -Math.cos(angle) * length];
    const root = side * (index - 1.5) * 15;
    line(pen, `M${root} -16L${root * 0.4 + x} ${y}`, index < count ? skin.base : skin.dark, 21);
  }
  fill(pen, 'M-34 -26C-34 -46 34 -46 34 -26C36 10 24 44 0 44C-24 44 -36 10 -34 -26Z', skin.base);
  // The thumb isn't part of `count`. It points higher when all four fingers are raised.
  line(pen, `M${-side * 22} 12L${-side * 50} ${count === 4 ? -22 : -8}`, skin.base, 21);
}

/** Draws an arm. With a `lift` of 0 it hangs down, outside the picture. */
function drawArm(pen, look, { side, lift, x = 0, y = 0, count, turn = 0 }) {
  if (lift <= 0.01) return;
  // `lift` takes the hand from (300, 700) to (214, 128), mirrored by `side`. The pose's `x` and
  // `y` count in proportion to `lift`, so the swing fades in as the arm rises.
  const hand = { x: side * mix(300, 214 + x, lift), y: mix(700, 128 + y, lift) };
  const elbow = { x: side * mix(330, 318, lift), y: mix(620, 420, lift) };
  // The sleeve ends a fifth of the way from the hand to the elbow, and 30 lower. The forearm is
  // drawn first, so the sleeve hides it except near the wrist.
  const sleeve = { x: mix(hand.x, elbow.x, 0.2), y: mix(hand.y, elbow.y, 0.2) + 30 };
  const arm = `M${side * 214} 190Q${elbow.x} ${elbow.y + 60} ${elbow.x} ${elbow.y}L${sleeve.x} ${sleeve.y}`;
  line(pen, `M${elbow.x} ${elbow.y}L${hand.x} ${hand.y + 20}`, look.skin.dark, 46);
  line(pen, arm, look.top.dark, 104);
  line(pen, arm, look.top.base, 92);
  at(pen, { ...hand, turn: side * 0.16 + turn, scale: 1.2 }, () => drawHand(pen, look.skin, side, count));
}

/**
 * Paints from back to front: hair behind the head, body, head, then raised arms. `look.hair` must
 * be a key of `HAIR`, or reading `hair.back` throws. The pose must contain `mouth`, while the
 * other values have defaults.
 */
export function drawPerson(pen, look, pose) {
  const { breath = 0, tilt = 0, nod = 0, hands = [] } = pose;
  const hair = HAIR[look.hair];
  // Both calls use this one transform, which keeps the two parts of the hair together. A `tilt`
  // also moves the head sideways, by 4.5 for 0.03.
  const head = (draw) => at(pen, { x: tilt * 150, y: -214 + nod * 9, turn: tilt, scale: 1.2 }, draw);
  if (hair.back) head(() => fill(pen, hair.back, look.hairDark));
  at(pen, { y: breath * 3 }, () => {
    drawClothes(pen, look);
    // Starts at -110, behind the face, whose chin ends near -65, so no gap opens when breathing
    // moves the neck but not the head.
    fill(pen, 'M-46 -110H46V-34C46 22 -46 22 -46 -34Z', look.skin.dark);
  });
  head(() => {
    oval(pen, -92, 4, 15, 25, look.skin.dark);
    oval(pen, 92, 4, 15, 25, look.skin.dark);
    drawFace(pen, look, pose);
    fill(
      pen,
      hair.front,
      shade(
        pen,
        [-80, -160, 90, 40],
        [
          [0, look.hairLight],
          [1, look.hairDark],
        ],
      ),
    );
  });
  for (const hand of hands) drawArm(pen, look, hand);
}
