// Functions that draw the small ornaments. Each takes a size and returns the SVG that fills it.
import { across, blur, down, glow, mottled, times } from './svg.mjs';

/** Draws adhesive tape with torn ends. The photo shows through it. */
const tape = (colour, pattern) => (w, h, random) => {
  // Goes along one short edge in 12 equal steps. Odd points lie 9 to 26 pixels inside the edge and
  // even ones at most 9, which gives the teeth. `inwards` is -1 for the right edge and 1 for the
  // left.
  const torn = (x, inwards, from, to) =>
    times(
      13,
      (step) =>
        `L${x + inwards * (step % 2 ? 9 + 17 * random() : 9 * random())} ${from + ((to - from) * step) / 12}`,
    );
  // Runs clockwise: down the right edge, then up the left one.
  const shape = `M12 0${torn(w, -1, 0, h)}${torn(0, 1, h, 0)}Z`;
  // The two numbers in the first frequency are for x and y. The low one for x stretches the noise
  // into fibres along the tape. The clip also halves the outline's stroke, so 3 of its 6 pixels
  // remain, all inside the tape.
  return `${mottled('fibre', ['0.012 0.2', 0.12], [0.16, 0.16])}<clipPath id="tape"><path d="${shape}"/></clipPath>
    <g opacity="0.9" clip-path="url(#tape)"><g filter="url(#fibre)"><rect width="${w}" height="${h}" fill="${colour}"/>${pattern(w, h)}</g>
    <path d="${shape}" fill="none" stroke="#5A4524" stroke-opacity="0.2" stroke-width="6"/></g>`;
};

/**
 * Each stripe slants to the left by the height of the tape, so the lower right corner needs
 * stripes that start at or beyond the right edge. With a width of 300, there are 8 of them and the
 * last starts at 420.
 */
const stripes = (w, h) =>
  times(
    Math.ceil(w / 60) + 3,
    (index) => `<path d="M${index * 60} -9l${-h} ${h + 18}" stroke="#FFF" stroke-width="18" opacity="0.4"/>`,
  );
/**
 * The count may be a fraction, which `Array.from` cuts off: a width of 300 gives 8 dots, with the
 * last centre at 270.
 */
const dots = (w, h) =>
  times(
    w / 36,
    (index) =>
      `<circle cx="${36 * index + 18}" cy="${h * (index % 2 ? 0.3 : 0.7)}" r="9" fill="#FFF" opacity="0.6"/>`,
  );

/** A satin bow with long tails. */
function ribbon(w, h) {
  // The right half of the bow, with the knot at x = 0. It reaches x = 450, and the mirrored copy
  // makes the left half.
  const half = `<g stroke="#8A6420" stroke-opacity="0.55" stroke-width="2" stroke-linejoin="round">
    <path fill="url(#satin)" d="M0 72C90 100 150 150 250 128S380 92 450 118L414 134L440 166C370 136 330 160 256 172S80 140 0 100Z"/>
    <path fill="url(#loop)" d="M0 66C50 28 130 -8 172 3C204 14 200 84 168 102C130 120 50 106 0 96Z"/>
    <path fill="#80591A" opacity="0.8" d="M18 80C70 62 150 60 176 84C160 110 70 100 18 88Z"/>
    <path fill="none" d="M20 68C50 50 80 40 104 36"/></g>`;
  // Only the height is scaled to the size that was asked for. The width stays at about 900, and
  // 0.995 leaves room for the stroke at the ends of the tails. The knot is painted last to cover
  // the seam between the halves.
  return `${across('satin', [0, '#9A7028'], [0.25, '#E3BF68'], [0.42, '#F8E6AC'], [0.62, '#C4973E'], [0.85, '#EED28A'], [1, '#C4973E'])}
    ${across('loop', [0, '#A87C2E'], [0.45, '#E8C672'], [0.7, '#FAEBB8'], [1, '#C4973E'])}
    ${down('knot', [0, '#F6E2A4'], [0.5, '#DDB65C'], [1, '#A0752A'])}
    <g transform="translate(${w / 2} 2) scale(0.995 ${h / 180})">${half}<g transform="scale(-1 1)">${half}</g>
    <rect x="-25" y="54" width="50" height="56" rx="17" fill="url(#knot)" stroke="#8A6420" stroke-opacity="0.6" stroke-width="2"/></g>`;
}

/** Each star is [x, y, radius]. */
const STARS = [
  [400, 170, 165],
  [150, 290, 104],
  [570, 370, 70],
  [180, 70, 48],
  [36, 150, 34],
  [330, 410, 36],
  [600, 60, 30],
];

/**
 * Takes no size: the positions in `STARS` and below are pixels, so they have to fit the size that
 * the picture is given elsewhere. One star of radius 1 is scaled for each entry, a little narrower
 * than it is high.
 */
function sparkles() {
  const stars = STARS.map(
    ([x, y, r]) => `<path transform="translate(${x} ${y}) scale(${r * 0.78} ${r})" fill="url(#gold)"
    d="M0 -1Q0.1 -0.1 1 0Q0.1 0.1 0 1Q-0.1 0.1 -1 0Q-0.1 -0.1 0 -1"/>`,
  );
  const grains = [
    [270, 240],
    [520, 260],
    [70, 410],
    [290, 40],
    [460, 400],
  ].map(([x, y]) => `<circle cx="${x}" cy="${y}" r="8" fill="#DDB65C"/>`);
  return down('gold', [0, '#F3DA8E'], [0.5, '#DDB04E'], [1, '#B9862C']) + stars.join('') + grains.join('');
}

/** Draws a dried twig that grows in from the lower right. */
function leaf(_w, _h, random) {
  // The point of the stem at `t`, from (810, 440) at 0 to (180, 170) at 1. The array turns into
  // "x,y" in a template string, which suits both `translate` and a path.
  const stem = (t) => [810 - 560 * t - 70 * t * t, 440 - 80 * t - 190 * t * t];
  // Draws one leaf along the x axis and then moves and turns it to its place on the stem. `half`
  // sets how wide it bulges.
  const blade = (t, turn, length) => {
    const half = length * (0.17 + 0.03 * random());
    // Seven pairs of veins, from 0.14 to 0.71 of the length. The sine makes them longest at 0.4,
    // so that they follow the outline.
    const veins = times(14, (index) => {
      const [x, side] = [length * (0.14 + 0.095 * (index >> 1)), index % 2 ? 1 : -1];
      const reach = half * Math.sin(Math.PI * (x / length + 0.1)) * 0.85 * side;
      return `M${x} 0q${length * 0.04} ${reach * 0.7} ${length * 0.12} ${reach}`;
    });
    const colour = ['#7F8A55', '#8E9460', '#6F7F50', '#A09A62'][Math.floor(4 * random())];
    // One long edge of the leaf. Both together are the whole blade, and the one with sign 1 is
    // used again to shade its half.
    const side = (sign) =>
      `M2 0C${length * 0.22} ${sign * half * 1.5} ${length * 0.66} ${sign * half * 1.3} ${length} 0`;
    return `<g transform="translate(${stem(t)}) rotate(${turn + 12 * random() - 6})">
      <path d="${side(1)}${side(-1)}" fill="${colour}" stroke="#5E5A34" stroke-opacity="0.6" stroke-width="1.5"/>
      <path d="${side(1)}" fill="#2E3416" opacity="0.14"/>
      <path d="M0 0H${length * 0.95}" stroke="#D6CF9E" stroke-width="2.6" opacity="0.8"/>
      <path d="${veins}" fill="none" stroke="#D6CF9E" stroke-width="1.3" opacity="0.6"/></g>`;
  };
  // The stem points to about 188 degrees at its foot and 213 at its tip, which `188 + 26 * t`
  // follows. Leaves turn away from that by 52 or -36 degrees in turn, and get shorter towards the
  // tip. The last leaf, at `t` = 1, simply continues the stem.
  const blades = times(10, (index) => {
    const t = 0.1 + 0.088 * index;
    return blade(t, 188 + 26 * t + (index % 2 ? 52 : -36), 235 - 60 * t);
  });
  const line = times(21, (step) => `${step ? 'L' : 'M'}${stem(step / 20)}`);
  return `${mottled('dry', [0.02, 0.28], [0.3, 0.16])}<g filter="url(#dry)">${blades}${blade(1, 213, 190)}
    <path d="${line}" fill="none" stroke="#6E5E38" stroke-width="7" stroke-linecap="round"/></g>`;
}

/** Draws a pocket of card that holds the corner of a photo in its lower tip. */
function corner(w, h) {
  // The lower sides drop by half the width over half the width, so they meet in a right angle,
  // like the corner of a photo.
  const edge = h - w / 2;
  // Seven half ellipses that rise from `edge` to the top of the picture.
  const scallops = times(7, () => `a${w / 14} ${edge} 0 0 1 ${w / 7} 0`);
  // The two stops at 0.5 have different colours, which makes a sharp crease down the middle.
  return `${mottled('card', [0.2, 0.14])}${across('fold', [0, '#E6CB8A'], [0.5, '#D9B86C'], [0.5, '#C9A557'], [1, '#D9B86C'])}
    <path d="M0 ${edge}${scallops}L${w / 2} ${h}Z" fill="url(#fold)" filter="url(#card)"/>
    <path d="M62 ${edge + 24}H${w - 62}L${w / 2} ${h - 38}Z" fill="none" stroke="#84621F" stroke-width="5" opacity="0.55"/>`;
}

function leak(w, h) {
  // Place and radius are shares of the size, so a radius of 0.5 around the middle touches all four
  // edges.
  const spot = (paint, x, y, r) =>
    `<ellipse cx="${x * w}" cy="${y * h}" rx="${r * w}" ry="${r * h}" fill="url(#${paint})"/>`;
  // A strength above 1 is cut off at full opacity. With 1.8, the light is solid for about a fifth
  // of its radius before it starts to fade.
  return `${glow('red', '#FF5A28', 1.8)}${glow('amber', '#FFA63C', 1.8)}${glow('white', '#FFF0C4', 1.3)}${blur('haze', 6)}
    <g filter="url(#haze)">${spot('red', 0.5, 0.5, 0.5)}${spot('amber', 0.44, 0.54, 0.4)}${spot('amber', 0.62, 0.42, 0.32)}${spot('white', 0.5, 0.5, 0.3)}</g>`;
}

/**
 * `make-photo-decor.mjs` finds a function by the picture's name and needs a size under the same
 * name in `ORN_SIZE`. The ids within the drawings may repeat, because each one becomes an SVG of
 * its own.
 */
export const ORNAMENTS = {
  'tape-cream': tape('#E6D2A0', stripes),
  'tape-sage': tape('#9DB08E', dots),
  'tape-kraft': tape('#BF9866', () => ''),
  'ribbon-gold': ribbon,
  'star-sparkles': sparkles,
  'leaf-pressed': leaf,
  'paper-corner': corner,
  'light-leak-warm': leak,
};
