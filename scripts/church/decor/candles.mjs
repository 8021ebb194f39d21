// A band of lit candles along the bottom, on a clear ground. It stays in the lowest 30 %, which the stage keeps free.
import { across, blur, down, glow, radial, times } from './svg.mjs';

/** Each candle is [horizontal place as a share of the board, width in pixels, height in pixels]. */
const ROWS = {
  upright: [
    [0.12, 132, 250],
    [0.29, 150, 370],
    [0.47, 124, 180],
    [0.68, 156, 310],
    [0.87, 128, 215],
  ],
  wide: [
    [0.06, 104, 150],
    [0.135, 118, 205],
    [0.21, 96, 110],
    [0.37, 88, 62],
    [0.63, 92, 74],
    [0.78, 100, 122],
    [0.86, 120, 198],
    [0.94, 100, 142],
  ],
};

/**
 * The gradients measure in shares of the shape that they fill, so one set serves candles of all
 * sizes. `round` is dark at both sides and clear at 0.42, which makes a flat body look like a
 * cylinder lit from slightly left of its middle.
 */
const PAINTS = [
  down('wax', [0, '#FFE3A6'], [0.1, '#F9C877'], [0.32, '#D9954B'], [0.7, '#7C5230'], [1, '#3A2819']),
  across(
    'round',
    [0, '#1C0E04', 0.62],
    [0.16, '#1C0E04', 0.2],
    [0.42, '#1C0E04', 0],
    [0.78, '#1C0E04', 0.2],
    [1, '#1C0E04', 0.68],
  ),
  radial('pool', [0, '#FFF6D6'], [0.55, '#FFDF9A'], [1, '#E9AE5E']),
  down(
    'flame',
    [0, '#FF8A24', 0.55],
    [0.25, '#FFC257'],
    [0.6, '#FFF1BE'],
    [0.86, '#FFC772', 0.9],
    [1, '#6C7BE0', 0.55],
  ),
  glow('halo', '#FFAE4A', 0.6),
  glow('heart', '#FFE9B4', 0.9),
  blur('soft', 1.1),
  blur('softer', 3),
  blur('far', 7),
].join('');

/** Draws a flame that stands on the origin. */
function flame(height, lean) {
  // A drop shape: one curve climbs from the origin to the tip at (lean, -h), and the other comes
  // back on the right. `w` is where the control points lie, so the drop itself is narrower than
  // 2w.
  const shape = (w, h) =>
    `M0 0C${-w} ${-0.06 * h} ${-w * 0.95} ${-0.48 * h} ${lean} ${-h}C${w * 0.95} ${-0.48 * h} ${w} ${-0.06 * h} 0 0`;
  // Painted from back to front: a round glow, the orange flame, a smaller and paler core raised by
  // 0.17 of the height, a dim spot near the foot, and the wick on top.
  return `<circle cy="${-0.45 * height}" r="${1.1 * height}" fill="url(#heart)" opacity="0.55"/>
    <path d="${shape(0.24 * height, height)}" fill="url(#flame)" filter="url(#soft)"/>
    <path transform="translate(0 ${-0.17 * height})" d="${shape(0.14 * height, 0.6 * height)}" fill="#FFFFFA" filter="url(#softer)"/>
    <ellipse cy="${-0.1 * height}" rx="${0.055 * height}" ry="${0.11 * height}" fill="#A85A1E" opacity="0.55" filter="url(#soft)"/>
    <path d="M0 9Q-1 -4 2 ${-0.15 * height}" stroke="#2A160A" stroke-width="3" stroke-linecap="round" fill="none"/>`;
}

/** Draws a candle with the middle of its top at the origin. Its rim has melted unevenly, and some wax has run down. */
function candle(width, height, random) {
  const [r, lip] = [width / 2, width * 0.11];
  // Each call draws a new number, from 0.9 to 1.8 times `lip`, so the two halves of the rim hang
  // differently.
  const sag = () => lip * (0.9 + 0.9 * random());
  // `S` mirrors the control point before it, which keeps the rim smooth where its halves meet in
  // the middle. The rim ends at the right edge, and `body` goes on from there down, across and
  // back up.
  const rim = `M${-r} 0C${-r} ${sag()} ${-r / 3} ${sag()} 0 ${1.15 * lip}S${r} ${sag()} ${r} 0`;
  const body = `${rim}V${height}H${-r}Z`;
  const drips = times(2, (index) => {
    const x = (index ? 0.2 : -0.7) * r + 0.45 * r * random();
    return `<path d="M${x} ${lip}v${Math.min(height / 2, width * (0.14 + 0.4 * random()))}" stroke="#FFDFA0" opacity="0.3"
      stroke-width="${width * 0.06}" stroke-linecap="round" filter="url(#soft)"/>`;
  });
  // The pool comes first, so that the body covers its front and only the part behind the rim
  // shows. The `round` shade goes over the wax, and the flame comes last.
  return `<ellipse cy="${lip / 3}" rx="${r}" ry="${1.3 * lip}" fill="url(#pool)"/>
    <path d="${body}" fill="url(#wax)"/>${drips}<path d="${body}" fill="url(#round)"/>
    <path d="${rim}" fill="none" stroke="#FFF0C8" stroke-width="2.5" opacity="0.75" filter="url(#soft)"/>
    ${flame(width * (0.62 + 0.12 * random()), (random() - 0.5) * 9)}`;
}

export function candles({ width, height }, random) {
  const isWide = width > height;
  const row = ROWS[isWide ? 'wide' : 'upright'];
  // Puts the origin of a drawing `tall` pixels above the lower edge, which is where `candle`
  // expects the top of the wax.
  const at = (x, tall, drawing) => `<g transform="translate(${x} ${height - tall})">${drawing}</g>`;
  const count = isWide ? 11 : 6;
  // Blurred candles for the background. Each has its own slot and stays within the middle 60 % of
  // it, so neighbours are at least 0.4 of a slot apart. All the drawings share one `random`, so
  // another count or order of calls changes everything drawn after it.
  const behind = times(count, (index) => {
    const tall = (isWide ? 70 : 190) * (0.6 + random());
    return at(
      ((index + 0.2 + 0.6 * random()) / count) * width,
      tall,
      `<g filter="url(#far)" opacity="0.42">${candle(58, tall + 30, random)}</g>`,
    );
  });
  // All halos are painted before the front row, so that none of them washes over a neighbouring
  // candle.
  const halos = row.map(([x, w, tall]) =>
    at(x * width, tall + w / 3, `<circle r="${2.3 * w}" fill="url(#halo)"/>`),
  );
  // The 10 extra pixels of height let the body run past the lower edge of the picture.
  const front = row.map(([x, w, tall]) => at(x * width, tall, candle(w, tall + 10, random)));
  return PAINTS + behind + halos.join('') + front.join('');
}
