// Stickers of things. Each is drawn around the origin and reaches about 240 to every side.
import * as pen from './pen.mjs';

const { across, around, at, ball, box, disc, down, faint, flame, icon, line, mirrored, oval, path } = pen;
const { ring, shadowed, shine, slant, times, within } = pen;

/**
 * The four colours sit at 0, 1/3, 2/3 and 1, which puts the bright band left of the middle and
 * dark tones at both edges, as on a rounded metal surface. Each box or disc gets the whole range
 * across its own width, however small it is.
 */
const BRASS = across('#9a6a1a', '#fbe7a0', '#d9a83c', '#8a5a14');
/**
 * Runs across the narrow side of an upright post. The crossbar of the cross is therefore drawn
 * upright and turned by 90 degrees as a whole, which also turns the gradient and brings its light
 * edge to the top.
 */
const WOOD = across('#b9814a', '#8f5a2c', '#6e4120');
/**
 * Reads as a cylinder on the microphone because each part is an upright box and the light falls in
 * the same place on all of them, whether the part is 20 wide or 190.
 */
const STEEL = across('#6d757f', '#f1f4f7', '#a3abb5', '#555c66');
/**
 * On the gift, the ribbon on the box, the ribbon on the lid and the knot have different widths.
 * Each shows its own full range of reds, so they stay apart without outlines.
 */
const RED = across('#8f1c1c', '#e2503f', '#b52a22', '#7a1616');
/**
 * Runs from the upper left to the lower right, in line with the light of `ball`.
 */
const PAPER = slant('#fffaf0', '#ecdfc4');

/**
 * Draws thin upright lines, each a shallow S: `t` reflects the control point of `q`, so the line
 * bulges 5 to the right in its upper half and 5 to the left in its lower half. The foot drifts by
 * 0, 1 or 2 units, so that the lines are not all alike. With x = -24, five lines and a gap of 12
 * they stand from -24 to 24, inside a post that reaches 34 to each side.
 */
const grain = (x, y, length, count, gap) =>
  times(count, (index) =>
    line(
      `M${x + index * gap} ${y}q5 ${length / 4} 0 ${length / 2}t${index % 3} ${length / 2}`,
      '#3a1f0c33',
      2,
    ),
  );

/**
 * Returns only the `L` steps of an outline, so the caller must have started the path with `M`. The
 * edge runs from `fromX` to `toX` with both ends included, and goes from right to left when
 * `fromX` is the larger.
 */
function tornEdge(seed, fromX, toX, y) {
  // The roughness comes from a seed and not from Math.random, and one number is drawn for each
  // point in order. Changing the seed or the number of points changes the shape of the tear.
  const random = pen.seededRandom(seed);
  // There are 33 points but 32 steps, so the last point falls exactly on `toX`; on a sheet 452
  // wide they are about 14 apart. The sine adds a slow wave of up to 9 units, a little under two
  // periods along the edge, beneath the random jitter.
  return times(
    33,
    (index) => `L${fromX + ((toX - fromX) * index) / 32} ${y + random() * 13 + 9 * Math.sin(index / 3)}`,
  );
}
/**
 * Goes along the upper edge from left to right and back along the lower edge from right to left;
 * in the same direction, the outline would cross itself. The lower edge takes the next seed, so
 * the two tears differ. A call thus uses up `seed` and `seed + 1`: the torn paper passes 3 and 8,
 * which keeps its four edges apart. Its white sheet reaches 116 and the cream one 102, so white
 * shows along the tears.
 */
const tornSheet = (seed, reach) =>
  `M-226 0${tornEdge(seed, -226, 226, -reach - 10)}${tornEdge(seed + 1, 226, -226, reach)}Z`;

/**
 * A strip with zigzag ends. Seven steps of 16 cover the full height, from -56 to 56. The right end
 * swings between 226 and 214 on the way down; the left end does the same between -226 and -214 on
 * the way up, and `Z` closes the top. The step count and the step height have to fit the height
 * together, or the lower edge ends up at the wrong level.
 */
const TAPE = `M-226 -56H226${times(7, (index) => `l${index % 2 ? 12 : -12} 16`)}H-226${times(7, (index) => `l${index % 2 ? -12 : 12} -16`)}Z`;
/**
 * Used both as the glass and as the clip around it. The sand is drawn up to 110 wide on each side
 * and the clip trims it to the curve of the glass, so its path only has to be exact at its surface
 * and in the neck, which is 12 wide to each side.
 */
const GLASS =
  'M-98 -184C-112 -60 -14 -40 -12 0C-14 40 -112 60 -98 184H98C112 60 14 40 12 0C14 -40 112 -60 98 -184Z';
/**
 * Only a clip: the body is a plain box from -150 to 150, and the painted bands run over its sides,
 * so they always end exactly at the edge of the jug. The handle is drawn before it and stays
 * outside the clip, so its ends vanish behind the body.
 */
const JUG =
  'M-92 -196Q-20 -170 70 -190C40 -90 140 -40 140 70Q140 170 74 208H-74Q-140 170 -140 70C-140 -40 -30 -90 -118 -186Z';
/**
 * Serves as the clip for the weave and, filled dark, as the ground that shows through between the
 * strands. The rim is at y = 0, where the handle ends and the row of slanted ovals covers the
 * join.
 */
const BASKET = 'M-206 0H206L164 176Q158 204 126 204H-126Q-158 204 -164 176Z';
/**
 * A larger `rise` puts the arch lower on the page. The middle of the curve is at rise - 10 and the
 * ends at rise + 70, so every arch is 80 high and arches with different values stay parallel.
 */
const arch = (rise) => `M-226 ${rise + 70}Q0 ${rise - 90} 226 ${rise + 70}`;

/**
 * The origin is the middle of the foot, and the candle grows upwards from it. `wax` needs at least
 * two colours, because the second also paints the top and the drips. The flame starts 12 above the
 * wax, over the upper part of the wick, and ends 136 above it: a candle of 270 takes 406 units, or
 * about 430 at the scale of 1.06 used below.
 */
export const candle = (height, ...wax) =>
  box(-58, -height, 116, height, across(...wax), 10) +
  oval(0, -height + 4, 58, 13, wax[1]) +
  line(`M-34 ${-height + 12}v56M-12 ${-height + 14}v26M36 ${-height + 12}v38`, wax[1], 15) +
  line(`M0 ${-height + 2}v-24`, '#3b2a1c', 5) +
  flame(0, -height - 12, 1);

/**
 * Has the same form as PLANTS, [label, SVG text] under an id, and make.mjs merges the two, so an
 * id must not occur in both. Many drawings fill a clip from `within` with shapes that run over its
 * edge; the clip path is given a plain colour that is never seen. Icons are 512 wide and have to
 * be scaled to keep to the limit of 240: at 0.92 the dove reaches about 236. Its darker copy lies
 * 7 lower and comes first, so it shows only as a rim beneath the white one.
 */
export const THINGS = {
  'blank-scroll': [
    '두루마리',
    path(
      'M-180 -132Q0 -112 180 -132V132Q0 152 -180 132Z',
      across('#cfae72', '#f8ebc9', '#fdf4dc', '#f8ebc9', '#cfae72'),
    ) +
      mirrored(
        box(182, -186, 18, 372, WOOD, 8),
        disc(191, -188, 17, BRASS),
        disc(191, 188, 17, BRASS),
        shadowed(box(160, -148, 62, 296, across('#b8935a', '#fbf0d2', '#c9a568'), 12)),
      ),
  ],
  'brass-hand-bell': [
    '손종',
    at(
      ...[0, 0, 1, 16],
      path('M-14 -60C-10 -120 -36 -150 -32 -196C-28 -236 28 -236 32 -196C36 -150 10 -120 14 -60Z', WOOD),
      box(-30, -76, 60, 26, BRASS, 9),
      oval(0, 166, 148, 28, '#5d3c0e'),
      disc(14, 192, 28, ball('#fbe7a0', '#8a5a14')),
      path(
        'M-148 164C-90 110 -104 60 -88 10C-66 -76 66 -76 88 10C104 60 90 110 148 164Q0 186 -148 164',
        BRASS,
      ),
      line('M-104 112Q0 134 104 112M-86 14Q0 32 86 14', '#7a4e1077', 5),
    ),
  ],
  'bread-loaf': [
    '빵',
    at(
      ...[0, 0, 1, -12],
      path(
        'M-226 40C-226 -170 226 -170 226 40C226 140 -226 140 -226 40',
        ball('#efb862', '#c47a2c', '#7d4316'),
      ),
      times(4, (index) =>
        pen.leaf(
          index * 80 - 150,
          30 + Math.abs(index - 1.5) * 8,
          132,
          26,
          26,
          across('#fdf0cf', '#e8bf7a'),
          'none',
        ),
      ),
      times(40, (index) => disc(((index * 89) % 330) - 165, ((index * 53) % 60) + 24, 2, '#fff6e0aa')),
    ),
  ],
  'camp-lantern': [
    '랜턴',
    line('M-104 -70C-130 -280 130 -280 104 -70', '#59606a', 7) +
      mirrored(line('M40 -122Q112 -124 112 -60V150', '#a82a22', 17)) +
      oval(0, 20, 86, 108, ball('#fffbe6', '#ffd978', '#f0a53c')) +
      flame(0, 76, 0.9) +
      line('M-70 -40L76 76M70 -40L-76 76', '#59606a', 4) +
      path('M-30 -170H30L44 -110L70 -72H-70L-44 -110Z', RED) +
      box(-52, -180, 104, 18, RED, 9) +
      box(-62, 108, 124, 36, RED, 8) +
      path('M-112 142H112L132 220H-132Z', RED) +
      disc(58, 178, 15, BRASS),
  ],
  'ceramic-dove': [
    '비둘기',
    at(0, 7, 0.92, 0, icon('peace-dove', '#9fb2c6')) +
      at(
        0,
        0,
        0.92,
        0,
        icon('peace-dove', ball('#ffffff', '#f4f7fb', '#c5d3e3')),
        within(path('M100 -256H256V-84H170L150 -104H100Z', '#000'), icon('peace-dove', '#5f9a4c')),
      ) +
      disc(112, -44, 6, '#34404f'),
  ],
  'ceramic-pitcher': [
    '물병',
    line('M56 -146C210 -180 220 10 122 60', '#d9d2c2', 26) +
      within(
        path(JUG, '#000'),
        box(-150, -210, 300, 430, across('#cfc7b5', '#fffdf6', '#efe9da', '#b3aa96')),
        line('M-150 10Q0 44 150 10M-150 116Q0 150 150 116M-120 -180Q-20 -150 80 -172', '#3d66a3', 9),
        times(6, (index) =>
          at(
            index * 52 - 130,
            80 - (index - 2.5) ** 2 * 2.4,
            1,
            0,
            around(6, () => oval(0, -13, 5, 10, '#3d66a3')),
          ),
        ),
      ),
  ],
  'clay-oil-lamp': [
    '등잔',
    ring(158, 36, 46, '#9a4f2a', 22) +
      oval(16, 146, 84, 20, '#7a3a1c') +
      path(
        'M-212 22Q-190 0 -120 26C-60 -30 160 -30 164 60C160 170 -60 170 -130 92Q-200 70 -212 22',
        ball('#e29a68', '#b9622f', '#773719'),
      ) +
      oval(22, 24, 78, 22, '#dc9562') +
      oval(22, 24, 44, 12, '#3f1d0c') +
      times(9, (index) => disc(index * 26 - 82, 90 - (index - 4) ** 2 * 1.5, 5, '#f5cfa0')) +
      oval(-182, 22, 20, 8, '#3f1d0c') +
      flame(-182, 20, 1.3),
  ],
  hourglass: [
    '모래시계',
    within(
      path(GLASS, '#000'),
      path(GLASS, across('#b5d5e6cc', '#f3fbffbb', '#a5c8dccc')),
      path(
        'M-110 -96Q0 -78 110 -96L4 0V110Q50 150 110 160V190H-110V160Q-50 150 -4 110V0Z',
        across('#f5d488', '#d9a040'),
      ),
      line('M-72 -166Q-74 -110 -50 -80', '#ffffffcc', 9),
    ) +
      mirrored(box(118, -190, 17, 380, WOOD, 8), oval(126, 0, 15, 24, WOOD)) +
      times(2, (index) => box(-154, index * 398 - 216, 308, 34, down('#b9814a', '#6e4120'), 12)),
  ],
  'instant-photo-frame': [
    '즉석 사진 틀',
    at(
      ...[0, 0, 1, -5],
      `<path fill-rule="evenodd" d="M-178 -208H178V216H-178ZM-152 -180V124H152V-180Z" fill="${slant('#ffffff', '#e9e5dc')}"/>`,
      line('M-152 124V-180H152', '#00000030', 3),
      at(0, -208, 0.34, 4, path(TAPE, '#e8c98bdd')),
    ),
  ],
  'ivory-candle': [
    '촛불',
    oval(0, 204, 138, 30, BRASS) +
      oval(0, 196, 112, 20, '#a87820') +
      at(0, 204, 1.06, 0, candle(270, '#dfcfa8', '#fffaea', '#f3e7c8', '#c7b384')),
  ],
  'masking-tape': [
    '마스킹 테이프',
    at(
      ...[0, 0, 1, -8],
      within(
        path(TAPE, '#000'),
        path(TAPE, down('#f6d9a0ee', '#e9bf78ee')),
        times(14, (index) => line(`M${index * 42 - 300} 64l70 -128`, '#ffffff66', 13)),
      ),
    ),
  ],
  microphone: [
    '마이크',
    at(
      ...[0, 0, 1, 32],
      path('M-48 -70H48L28 236Q0 252 -28 236Z', across('#1b1d22', '#646a75', '#2b2e35', '#111216')),
      box(-10, 10, 20, 50, STEEL, 8),
      within(
        disc(0, -150, 92, '#000'),
        disc(0, -150, 92, ball('#f4f6f9', '#9aa2ad', '#474d57')),
        mirrored(times(18, (index) => line(`M${index * 18 - 260} -50l200 -200`, '#2b2e3577', 2.5))),
      ),
      box(-95, -158, 190, 17, STEEL, 8),
      box(-54, -76, 108, 24, STEEL, 7),
    ),
  ],
  'open-wood-door': [
    '열린 문',
    path('M-150 204V-90C-150 -270 150 -270 150 -90V204Z', WOOD) +
      path('M-124 204V-88C-124 -234 124 -234 124 -88V204Z', down('#ffe9a8', '#fffdf2', '#ffd67a')) +
      path('M-124 204H124L190 238H-50Z', down('#ffe29a', '#ffe29a33')) +
      within(
        path('M-126 204V-88Q-122 -190 -14 -226V236Z', '#000'),
        box(-130, -240, 120, 480, across('#6e4120', '#b9814a')),
        line('M-96 -200V230M-68 -220V230M-40 -230V230', '#3a1f0c66', 3),
        line('M-126 -70L-60 -78M-126 130L-60 142', '#33302e', 12),
      ) +
      disc(-32, 34, 11, BRASS),
  ],
  'paper-airplane': [
    '종이비행기',
    line('M-226 200Q-150 220 -150 170T-96 140', '#9db8d6', 5) +
      path('M226 -180L-76 40L-60 150L40 70Z', '#a9bfd9') +
      path('M226 -180L-60 150L-22 62Z', '#c9d9ec') +
      path('M226 -180L-222 -24L-76 40Z', slant('#ffffff', '#e3ecf7')) +
      path('M226 -180L-22 62L126 132Z', slant('#ffffff', '#dbe6f4')),
  ],
  'paper-boat': [
    '종이배',
    path('M-226 -20L0 10L226 -20L0 90Z', '#b9c7d8') +
      path('M0 -180L-116 40H0Z', '#ffffff') +
      path('M0 -180L116 40H0Z', '#dde6f1') +
      path('M-226 -20L0 46L-126 130Z', '#f6f9fd') +
      path('M226 -20L0 46L126 130Z', '#d3deec') +
      path('M0 46L126 130H-126Z', '#e8eef7') +
      line(`M-200 134q25 -22 50 0${'t50 0'.repeat(7)}`, '#4f9bd6', 13) +
      line(`M-150 170q25 -22 50 0${'t50 0'.repeat(5)}`, '#8cc4ec', 11),
  ],
  'pocket-compass': [
    '나침반',
    ring(0, -196, 32, '#c9982f', 12) +
      box(-22, -178, 44, 40, BRASS, 8) +
      at(
        ...[0, 40, 1, 0],
        disc(0, 0, 190, slant('#fbe7a0', '#c9982f', '#7d5210')),
        disc(0, 0, 164, '#6b4710'),
        disc(0, 0, 158, ball('#fffdf4', '#eadbb6')),
        around(48, (index) => line(`M0 -148v${index % 6 ? 8 : 20}`, '#5a4526', 3)),
        around(4, () => path('M0 -84L17 0H-17Z', '#c9b584'), 45),
        around(4, () => path('M0 -120L22 -22L0 0Z', '#33475f') + path('M0 -120L-22 -22L0 0Z', '#8095ad')),
        at(0, 0, 1, 28, shadowed(path('M0 -134L15 0H-15Z', '#d9382b'), path('M0 134L15 0H-15Z', '#f7f7f7'))),
        disc(0, 0, 14, BRASS),
      ),
  ],
  'small-globe': [
    '지구본',
    oval(0, 214, 108, 22, WOOD) +
      box(-12, 150, 24, 62, BRASS, 6) +
      at(
        ...[0, -36, 1, 20],
        line('M0 -190A190 190 0 0 1 0 190M0 -198V198', '#cf9f38', 13),
        disc(0, 0, 166, '#8fc46a'),
        at(0, 0, 0.715, 0, icon('earth-asia-oceania', '#3b8fd4')),
        disc(0, 0, 168, ball('#ffffff55', '#ffffff00', '#0a1f4588')),
      ),
  ],
  'tassel-bookmark': [
    '책갈피',
    at(
      ...[-30, 0, 1, 10],
      path('M-72 -190Q-72 -206 -56 -206H56Q72 -206 72 -190V220L0 170L-72 220Z', slant('#35618f', '#1b3555')),
      line('M-56 -140V186L0 148L56 186V-140Z', '#e3bd66', 3),
      line('M0 -70V70M-32 -28H32', '#e3bd66', 10),
      disc(0, -174, 10, '#e3bd66'),
      line('M0 -174C20 -260 150 -230 146 -70', '#c2352b', 7),
      times(11, (index) =>
        line(`M146 -40Q${126 + index * 4} 0 ${116 + index * 6} 92`, index % 2 ? '#a3231c' : '#dc4a3c', 7),
      ),
      disc(146, -56, 19, ball('#ef6a58', '#a3231c')),
      box(129, -42, 34, 13, BRASS, 5),
    ),
  ],
  'tied-gift': [
    '선물',
    box(-160, -20, 320, 230, slant('#fffaf0', '#e0cfae'), 10) +
      times(24, (index) => disc((index % 6) * 54 - 135, Math.floor(index / 6) * 46 + 46, 6, '#d9b55c')) +
      box(-28, -20, 56, 230, RED) +
      shadowed(box(-182, -76, 364, 74, PAPER, 10), box(-32, -76, 64, 74, RED)) +
      mirrored(
        path('M6 -84L104 -6L108 -44L142 -48Z', '#a82620'),
        path('M0 -84C40 -230 190 -210 140 -112Q100 -74 0 -84', ball('#ef6a58', '#a3231c')),
        path('M16 -90Q80 -140 116 -112Q80 -88 16 -90', '#701410'),
      ) +
      box(-28, -116, 56, 48, RED, 16),
  ],
  'torn-paper': [
    '찢은 종이',
    at(
      0,
      0,
      1,
      -3,
      path(tornSheet(3, 116), '#ffffff'),
      path(tornSheet(8, 102), PAPER),
      times(4, (index) => line(`M-196 ${index * 42 - 60}H196`, '#b9a67c55', 2)),
    ),
  ],
  'wax-seal': [
    '밀랍 인장',
    around(11, (index) => disc(0, -140 - ((index * 7) % 16), 62, '#961c22')) +
      disc(0, 0, 184, ball('#d9453f', '#961c22')) +
      disc(0, 0, 142, slant('#5f0e14', '#e8675c')) +
      disc(0, 0, 132, ball('#b8292c', '#8f1a20')) +
      around(32, () => disc(0, -114, 4, '#e0605a')) +
      shadowed(line('M0 -76V80M-50 -24H50', '#dc554f', 26)) +
      shine(-100, -128, 50, 16, -38),
  ],
  'wood-cross': [
    '나무 십자가',
    box(-34, -230, 68, 460, WOOD, 8) +
      grain(-24, -222, 444, 5, 12) +
      at(0, -88, 1, 90, shadowed(box(-33, -156, 66, 312, WOOD, 8)), grain(-22, -148, 296, 5, 11)) +
      at(
        0,
        -88,
        1,
        0,
        mirrored(times(3, (index) => line(`M${index * 9 - 42} -36L${index * 9 + 24} 36`, '#e8d3a2', 6))),
      ),
  ],
  'wooden-bridge': [
    '나무다리',
    oval(0, 132, 220, 36, down('#8cc4ec', '#4f9bd6')) +
      line('M-90 128h70M20 144h90', '#ffffffaa', 4) +
      mirrored(box(140, 50, 22, 92, WOOD, 5)) +
      line(arch(22), '#6e4120', 34) +
      line(arch(8), '#c08a52', 18) +
      line(arch(-46), '#8f5a2c', 10) +
      times(7, (index) => {
        // Follows the curve of `arch`, which drops 80 units over 226, or about 0.00157 * x². With
        // posts 70 apart that is 7.7 times the square of the number from the middle: the outermost
        // post, at x = -210, stands 69.3 lower than the middle one. If the spacing or the arch
        // changes, 7.7 has to change too, or the posts leave the deck.
        const [x, y] = [(index - 3) * 70, (index - 3) ** 2 * 7.7];
        // The post runs from 124 above this point to 8 below it, so its foot ends within the deck,
        // and the knob covers its top. The lower rail is drawn before the posts and passes behind
        // them; the upper rail comes afterwards and passes in front.
        return box(x - 9, y - 124, 18, 132, WOOD, 4) + disc(x, y - 128, 13, ball('#dba66c', '#7d4c24'));
      }) +
      line(arch(-92), '#b9814a', 15),
  ],
  'woven-basket': [
    '바구니',
    line('M-170 0C-180 -270 180 -270 170 0', '#96622c', 24) +
      faint(0.7, line('M-170 0C-180 -270 180 -270 170 0', '#e0b574', 9)) +
      within(
        path(BASKET, '#000'),
        path(BASKET, '#5f3a17'),
        times(63, (index) => {
          // Seven rows of nine strands. Number 13 is in row 1, column 4, and lands at x = 4 * 56 -
          // 252 + 28 = 0, y = 40.
          const row = Math.floor(index / 9);
          // Strands of 52 by 25 on a grid of 56 by 28 leave narrow gaps where the dark ground
          // shows. Odd rows move by half a step, as in brickwork. The rows are wider than the
          // basket and the last ends just below its floor, so the clip gives them their shape.
          return box(
            (index % 9) * 56 - 252 + (row % 2) * 28,
            row * 28 + 12,
            52,
            25,
            down('#ecc588', '#ad7535'),
            11,
          );
        }),
      ) +
      times(17, (index) => at(index * 25 - 200, 0, 1, 36, oval(0, 0, 13, 25, across('#ecc588', '#96622c')))),
  ],
};
