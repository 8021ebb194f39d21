// Stickers of plants and fruit. Each is drawn around the origin and reaches about 240 to every side.
import * as pen from './pen.mjs';

const { across, around, at, ball, disc, down, faint, leaf, line, mirrored, oval, path } = pen;
const { shine, sprig, times, within } = pen;

/**
 * These hold a reference to a shared gradient. It is measured on the leaf before the leaf is
 * turned, so the light side stays on the leaf's own left edge at any angle.
 */
const GREEN = across('#8fbf63', '#3f7d3c');
const SAGE = across('#a9b98a', '#5d7446');
const STEM = '#5c8a45';
/**
 * Even numbers go to the left and odd ones to the right, which makes leaves alternate along a
 * stem.
 */
const side = (index) => (index % 2 ? 1 : -1);

/** Arranges drawings in a spiral, like the seeds of a sunflower. */
const spiral = (count, radius, draw) =>
  times(count, (index) =>
    at(0, 0, 1, index * 137.5, at(0, -radius * Math.sqrt((index + 1) / count), 1, 0, draw)),
  );

/**
 * Of the 18 knots, the first nine (shares up to 0.5) stay bare as the stalk, and the nine from
 * 10/18 upwards each carry a pair of grains. The bristle is drawn before its grain, so the grain
 * covers its foot.
 */
const ear = (length, bend) =>
  sprig(length, bend, '#c99a3c', 18, (share) =>
    share < 0.55
      ? ''
      : mirrored(
          line('M12 -30L30 -104', '#e3bd66', 1.6),
          leaf(0, 0, 48, 17, 28, across('#f7dc8e', '#c8902c')),
        ),
  );

const stalkOfLavender = (length, bend) =>
  sprig(length, bend, '#7c9a6b', 16, (share, index) => {
    // The lower colour changes from knot to knot, so that neighbouring whorls stay distinguishable
    // where they overlap.
    const bloom = down('#c4a7f0', index % 2 ? '#6f4bb8' : '#8560cf');
    // The upper eight knots get four buds each, at -60, -20, 20 and 60 degrees. The buds shorten
    // from about 47 to 36 units towards the tip.
    if (share > 0.5) return times(4, (bud) => leaf(0, 0, 62 - 26 * share, 14, bud * 40 - 60, bloom, 'none'));
    // Of the lower eight knots, only numbers 1, 4 and 7 get a leaf: right, left, right.
    return index % 3 === 1 ? leaf(0, 0, 96, 11, side(index) * 34, SAGE) : '';
  });

/**
 * The right half only, to be used with `mirrored`. It starts at x = -1 and not 0, so the two
 * halves overlap a little and no seam shows down the middle.
 */
const MAPLE_HALF =
  'M-1 -225L32 -140L62 -156L44 -38L112 -112L120 -78L196 -104L168 -30L212 -8L104 66L122 116L-1 96Z';
/**
 * Grapes in each row, from top to bottom. Rows 2 and 3 both have four, which is why row 3 gets a
 * sideways shift when it is drawn.
 */
const GRAPE_ROWS = [4, 5, 4, 4, 3, 2, 1];
/**
 * Serves for the whole fruit and, at scales 1, 0.92 and 0.68, for the skin, the pale rim and the
 * flesh of the cut half, so a change to it alters both.
 */
const FIG =
  'M-14 -150C-20 -70 -138 -40 -138 60C-138 140 -60 160 0 160S138 140 138 60C138 -40 20 -70 14 -150Z';

/**
 * Each entry is id: [label, SVG text], and the id also becomes the file name. Within a drawing,
 * later parts cover earlier ones, so their order matters. A spread list such as `...[0, 0, 1, 18]`
 * gives `at` its x, y, scale and angle. make.mjs enlarges the body by 1.15 on a canvas of 720, so
 * anything further than about 313 from the origin would be cut off.
 */
export const PLANTS = {
  acorn: [
    '도토리',
    at(
      ...[0, 0, 1, 18],
      path(
        'M-128 -40C-140 90 -70 176 -10 196L0 218L10 196C70 176 140 90 128 -40Z',
        ball('#e0a25a', '#a85f24', '#6d3a16'),
      ),
      shine(-62, 50, 30, 90, -10),
      line('M0 -140Q-4 -190 26 -212', '#5a3b20', 22),
      within(
        path('M-156 -24C-170 -190 170 -190 156 -24Q0 22 -156 -24', '#000'),
        disc(0, -60, 190, '#4d321b'),
        times(54, (index) => {
          // Six rows of nine scales, starting at the rim. Number 13 is in row 1, column 4, and
          // lands at x = 4 * 42 - 178 + 21 = 11, y = -40.
          const row = Math.floor(index / 9);
          // Odd rows move by 21, half a step, so the scales interlock. Each is slightly larger
          // than its step and covers part of the row below; `within` trims those that stick out of
          // the cap.
          return oval(
            (index % 9) * 42 - 178 + (row % 2) * 21,
            -14 - row * 26,
            22,
            20,
            down('#6b4826', '#a97c48'),
          );
        }),
      ),
    ),
  ],
  'dandelion-seedhead': [
    '민들레 홀씨',
    line('M-10 -70Q20 90 -30 236', STEM, 9) +
      leaf(-24, 210, 130, 26, 52, GREEN) +
      at(
        ...[-10, -70, 1, 0],
        disc(0, 0, 160, '#ffffff24'),
        ...[140, 104, 66].map((reach) =>
          around(
            Math.round(reach / 6),
            () =>
              line(`M0 0V${-reach}`, '#efe9d8', 2) +
              times(7, (hair) => at(0, -reach, 1, hair * 26 - 78, line('M0 0V-26', '#fff', 2.2))),
            reach,
          ),
        ),
        disc(0, 0, 22, ball('#cdb27a', '#7b6238')),
      ),
  ],
  'eucalyptus-sprig': [
    '유칼립투스',
    at(
      ...[-90, 226, 1, 12],
      sprig(420, 70, '#8a6f57', 7, (share) =>
        mirrored(
          leaf(0, 0, 138 - 74 * share, 82 - 44 * share, 74 - 34 * share, across('#b5d2c3', '#5b8c80')),
        ),
      ),
    ),
  ],
  'fern-frond': [
    '고사리 잎',
    at(
      ...[-100, 226, 1, 8],
      sprig(440, 150, '#3f6f35', 19, (share) => {
        // Side fronds shrink from about 149 units at the third knot to 10 at the tip. The 1.06
        // keeps the last one from having no length.
        const reach = 165 * (1.06 - share);
        // A sprig within a sprig: each side frond has nine pairs of leaflets of its own. Once it
        // is turned by 72 degrees, the bend of -10 curves its end up towards the tip of the fern.
        const pinna = sprig(reach, -10, '#4c8a3f', 9, (way) =>
          mirrored(leaf(0, 0, (reach / 9) * (1.1 - way) + 9, 7, 55, GREEN, 'none')),
        );
        // Leaves the two lowest of the 19 knots bare, as the stalk.
        return share < 0.15 ? '' : mirrored(at(0, 0, 1, 72, pinna));
      }),
    ),
  ],
  fig: [
    '무화과',
    at(
      -66,
      -34,
      1.05,
      -14,
      line('M0 -140L6 -180', STEM, 24),
      path(FIG, ball('#9a5b94', '#5b2a5e', '#32173a')),
      shine(-56, 20, 30, 66, 24),
    ) +
      at(
        ...[84, 60, 0.95, 14],
        path(FIG, '#5b2a5e'),
        at(0, 4, 0.92, 0, path(FIG, '#f8efcf')),
        at(0, 34, 0.68, 0, path(FIG, ball('#f2707a', '#a91f3c'))),
        at(0, 70, 1, 0, spiral(60, 70, oval(0, 0, 2.4, 6, '#ffe2a0'))),
      ),
  ],
  'ginkgo-leaf': [
    '은행잎',
    at(
      ...[0, 90, 1, -10],
      line('M0 -10Q0 80 34 140', '#c99b22', 11),
      mirrored(
        path(
          'M-1 20C20 -50 130 -50 222 -104C226 -170 180 -190 160 -226C110 -270 70 -290 22 -280L-1 -170Z',
          down('#ffe05c', '#e8a812'),
        ),
        times(9, (index) =>
          at(0, 0, 1, 8 + index * 6.4, line(`M0 -10Q-12 -110 0 ${-262 + index * 4}`, '#b9820e55', 2)),
        ),
      ),
    ),
  ],
  'grape-cluster': [
    '포도',
    line('M0 -120Q-6 -190 30 -222', '#6b4a2a', 15) +
      leaf(4, -150, 190, 84, 76, GREEN) +
      leaf(-4, -150, 140, 62, -66, GREEN) +
      GRAPE_ROWS.map((count, row) =>
        times(count, (index) => {
          // Centres the row on the axis: four grapes stand at -93, -31, 31 and 93, and in row 3 at
          // -107, -45, 17 and 79.
          const [x, y] = [(index - (count - 1) / 2) * 62 + (row === 3 ? -14 : 0), row * 48 - 96];
          // Grapes are 78 wide but only 62 apart, so they overlap. The rows are joined in reverse
          // order, which puts the upper ones in front, and the shine sits up and to the left to
          // agree with the light of `ball`.
          return disc(x, y, 39, ball('#b583d6', '#63308f', '#2f1550')) + shine(x - 12, y - 15, 14, 10, -30);
        }),
      )
        .reverse()
        .join(''),
  ],
  'lavender-sprig': [
    '라벤더',
    at(0, 236, 1, 0, stalkOfLavender(380, -120), stalkOfLavender(390, 120), stalkOfLavender(440, 6)),
  ],
  'lotus-flower': [
    '연꽃',
    oval(0, 128, 232, 52, down('#6fb072', '#2c6b48')) +
      at(
        ...[0, 116, 1, 0],
        ...[80, 20, 56, 34].map((angle) =>
          mirrored(
            leaf(0, 0, 280 - angle * 0.7, 74, angle, down(angle === 20 ? '#d9558c' : '#ee7fab', '#fde8ef')),
          ),
        ),
        pen.shadowed(leaf(0, 0, 268, 92, 0, down('#f590b8', '#fff6f8'))),
      ),
  ],
  'maple-leaf': [
    '단풍잎',
    at(
      ...[0, 0, 1, 14],
      mirrored(
        path(MAPLE_HALF, down('#d9311f', '#e8541f', '#f59a2b')),
        line('M0 76L172 -84M0 76L176 -4M0 76L100 102M86 -4L108 -84M0 -70L44 -128', '#8c1d1288', 4),
      ),
      line('M0 -190V90Q0 170 -20 216', '#8c2a14', 7),
    ),
  ],
  'olive-branch': [
    '올리브 가지',
    at(
      ...[-170, 200, 1, 26],
      sprig(400, 90, '#75603c', 10, (share, index) => {
        // Drawn as if it stood upright on the stem; the `at` below turns it to the side. Fruit on
        // the lower knots is dark and on the upper ones green.
        const fruit =
          line('M0 0V-34', '#75603c', 4) +
          oval(0, -56, 20, 28, ball(index > 4 ? '#b7c25a' : '#7b5a86', index > 4 ? '#55661f' : '#261a33'));
        // The last knot has a share of exactly 1, and its leaf points straight on to finish the
        // branch.
        const blade = leaf(0, 0, 150 - 40 * share, 26, share === 1 ? 0 : side(index) * 42, SAGE);
        // Knots 0, 3 and 6 carry fruit, on the side away from their leaf. Knot 9 would too, but it
        // is the tip, so the share rules it out.
        return blade + (index % 3 === 0 && share < 1 ? at(0, 0, 1, -side(index) * 84, fruit) : '');
      }),
    ),
  ],
  pinecone: [
    '솔방울',
    at(
      ...[0, 0, 1, -14],
      line('M0 160V222', '#54361c', 20),
      oval(0, 20, 112, 160, '#38220f'),
      ...[1, 2, 3, 4, 5, 6, 5, 6, 5, 4].map((count, row) =>
        times(count, (index) => {
          // The distance from the middle of the row, in scales: six scales run from -2.5 to 2.5,
          // so rows of five and six interlock.
          const off = index - (count - 1) / 2;
          // Scales fan out and rise towards the sides: the outermost in the first row of six
          // stands at x = 100, y = 30, turned by 37.5 degrees. Scales are 82 long and rows 37
          // apart, so each row covers the feet of the one above.
          return leaf(
            off * 40,
            row * 37 - 136 - off ** 2 * 3,
            82,
            38,
            off * 15,
            down('#dcb27c', '#8a5629', '#4a2a12'),
            'none',
          );
        }),
      ),
    ),
  ],
  pomegranate: [
    '석류',
    leaf(-50, -130, 150, 36, 64, GREEN) +
      path('M-96 -120L-112 -196L-76 -172L-58 -208L-42 -170L-6 -190L-24 -120Z', down('#d9503c', '#9c1c24')) +
      disc(-56, 0, 156, ball('#f2694e', '#c21f2d', '#741020')) +
      shine(-112, -62, 46, 28, -40) +
      at(
        ...[104, 90, 1, 0],
        disc(0, 0, 122, '#a3182a'),
        disc(0, 0, 110, '#fbe8c8'),
        spiral(52, 92, oval(0, 0, 11, 13, ball('#ff7a86', '#c2102f', '#7d0a20'))),
        around(5, () => line('M0 0V-106', '#fbe8c8', 7)),
      ),
  ],
  seedling: [
    '새싹',
    line('M0 170Q-14 50 6 -40', '#6aa84a', 17) +
      leaf(4, -24, 250, 98, 48, GREEN) +
      leaf(-2, 20, 200, 80, -58, GREEN) +
      path('M-170 214Q-110 140 0 138T170 214Q0 240 -170 214', down('#8a5c38', '#4a2e1b')) +
      times(14, (index) => disc(index * 17 - 110, 180 + ((index * 37) % 30), 4, '#b98a5e')),
  ],
  sunflower: [
    '해바라기',
    around(18, () => leaf(0, -70, 164, 40, 0, down('#f7b416', '#d97f0a'), '#b96a0844'), 10) +
      around(18, () => leaf(0, -70, 152, 38, 0, down('#ffe04d', '#f5a912'), '#c9800a55')) +
      disc(0, 0, 96, ball('#6b4018', '#2f1a0a')) +
      spiral(190, 88, disc(0, 0, 4, '#b57a30')),
  ],
  'wheat-stem': ['밀 이삭', at(0, 238, 1, 0, ear(330, -130), ear(340, 130), ear(380, 4))],
  'white-daisy': [
    '데이지',
    around(14, () => oval(0, -132, 33, 96, down('#f1f0ea', '#c4c8c0')), 13) +
      around(
        14,
        () =>
          oval(0, -128, 30, 94, down('#ffffff', '#ffffff', '#dcded6')) + line('M0 -70V-170', '#0000000f', 3),
      ) +
      disc(0, 0, 64, ball('#ffe066', '#e89a12')) +
      faint(0.5, spiral(90, 57, disc(0, 0, 3, '#b86f08'))),
  ],
};
