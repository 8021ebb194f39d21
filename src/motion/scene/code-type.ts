/** Draws code that is typed into an editor window. */

import { clamp } from '#shared/numbers.ts';
import type { MotionKit } from '../kit/motion-kit.ts';
import {
  appear,
  clipRect,
  during,
  infoEm,
  NO_FADE,
  sceneLook,
  switchAt,
  times,
  WHITE,
  whole,
} from '../style/index.ts';
import {
  cardW,
  centred,
  centredPanel,
  FONT_OF,
  HIDDEN,
  OPAQUE,
  type Panel,
  panelTop,
  say,
  tween,
  widthIn,
} from './pieces.ts';

const PLAIN = '#eef1f6';

/** The first matching rule determines a token's colour. It includes the spaces in front of it. */
const TOKEN_RULES: readonly [color: string, rule: RegExp][] = [
  ['#7f8ea3', /^\s*\/\/.*/],
  ['#ffcf70', /^\s*(?:"[^"]*"?|'[^']*'?)/],
  ['#ff7ab8', /^\s*(?:const|let|var|function|return|if|else|for|while|await|async|new|true|false)\b/],
  ['#c49bff', /^\s*\d+(?:\.\d+)?\b/],
  ['#6cc7ff', /^\s*[A-Za-z_$][\w$]*(?=\s*\()/],
  [PLAIN, /^\s*[A-Za-z_$\u3131-\ud7a3][\w$\u3131-\ud7a3]*/],
  ['#aab3c2', /^\s*\S/u],
];

/**
 * Takes one coloured token from the front of the row and calls itself with the rest. For
 * upload("a") the tokens are upload, (, "a" and ). Joined again, the tokens give the row
 * unchanged, which codeType needs to count characters and cells.
 */
function codeTokens(row: string): { text: string; color: string }[] {
  if (!row) return [];
  // When only spaces are left, no rule matches. The fallback has a colour but no rule, so the
  // whole rest becomes one token and the recursion ends. The rules must not get the g flag: test
  // would then move the position from which exec searches.
  const [color, rule] = TOKEN_RULES.find(([, rule]) => rule.test(row)) ?? [PLAIN];
  const text = rule?.exec(row)?.[0] ?? row;
  return [{ text, color }, ...codeTokens(row.slice(text.length))];
}

const WIDE = /[\u1100-\u11ff\u3000-\u9fff\uac00-\ud7af\uff00-\uffef\u{1f000}-\u{1ffff}]/u;
/** Width of a character cell in font sizes. */
const CELL = 0.52;
/** Wider letters are compressed, as in a font for code. */
const WIDEST_LETTER = 0.55;
/**
 * Spreading the string counts code points, so an emoji made of a surrogate pair is one sign. Two
 * Hangul syllables, a space and a Latin letter give 1.75 + 1.75 + 1 + 1 = 5.5 cells.
 */
const cellsOf = (text: string) => [...text].reduce((sum, sign) => sum + (WIDE.test(sign) ? 1.75 : 1), 0);

/**
 * titleBar paints the tab in the same panel colour, which makes the tab look joined to the code
 * area.
 */
const EDITOR = { panel: '#15171d', alpha: '08', light: false, hair: WHITE, hairA: 'D0' };
const BAR = 76;
const TAB_LABEL = '쇼츠.js';

function titleBar(k: MotionKit, editor: Panel): void {
  const { U } = k;
  const { left, top, right, glide } = editor;
  const y = top + (BAR * U) / 2;
  panelTop(k, editor, BAR * U, '#23262f', appear(k, 0, 160));
  for (const [i, color] of ['#ff5f57', '#febc2e', '#28c840'].entries()) {
    centred(k, left + (34 + 36 * i) * U, y, k.disc(22 * U), color, appear(k, 120 + 40 * i) + glide);
  }
  const tabW = widthIn(TAB_LABEL, 48 * U) + 50 * U;
  // The offset of 14 and the height of 62 add up to BAR, so the tab ends exactly where the code
  // area begins. The clip cuts off a tab that is too wide for a narrow window.
  k.shape(left + 160 * U, top + 14 * U, k.rrect(tabW, 62 * U, 12 * U), {
    color: EDITOR.panel,
    tags: clipRect(left, top, right, top + BAR * U) + appear(k, 160, 120) + glide,
  });
  say(k, left + 160 * U + tabW / 2, y + 7 * U, TAB_LABEL, 48 * U, {
    color: '#c9cfdb',
    delay: 200,
    tags: glide,
  });
}

export function codeType(k: MotionKit): void {
  const { U } = k;
  const rows = k.lines.length > 0 ? k.lines.slice(0, 5) : ['// 매일 한 편 올리기', 'upload("오늘의 쇼츠")'];
  const [w, pad] = [cardW(k, { share: 0.86, cap: 940 }), 34 * U];
  // Finds the largest size at which each row fits, with 100 units kept for the line numbers and
  // one extra cell for the cursor. With 732 units left, a row of 40 cells gets 732 / (41 * 0.52),
  // about 34.
  const sizes = rows.map((row) => (w - 2 * pad - 100 * U) / ((cellsOf(row) + 1) * CELL));
  // The tightest row decides the size for all of them. The floor of 16 units wins over the fit, so
  // an extremely long row can run past the window.
  const px = Math.max(16 * U, Math.min(52 * U, ...sizes));
  const pitch = 1.5 * px;
  const editor = centredPanel(k, w, BAR * U + 1.4 * pad + rows.length * pitch, { look: EDITOR });
  // The rows start 0.8 of pad below the bar. The window height includes 1.4 of pad, so 0.6 remains
  // under the last row.
  const rowY = (r: number) => editor.top + BAR * U + 0.8 * pad + (r + 0.5) * pitch;
  titleBar(k, editor);
  for (const r of rows.keys()) {
    say(k, editor.left + pad + 35 * U, rowY(r), `${r + 1}`, Math.min(48 * U, pitch), {
      color: '#566074',
      delay: 300,
      tags: editor.glide,
    });
  }

  const count = [...rows.join('')].length;
  // Typing aims to fill 60% of the scene: 24 characters in 2000 ms take 50 ms each. Very long text
  // stops at 25 ms per character and may outlast the scene. Empty text divides by zero, and the
  // upper limit of 70 then applies.
  const step = clamp((0.6 * k.ms) / count, 25, 70);
  const cursor = k.rrect(Math.max(2, 5 * U), 1.05 * px, 2 * U);
  const blinks = times(8, (n) => switchAt(900 * n, OPAQUE) + switchAt(900 * n + 450, HIDDEN)).join('');
  // Runs on across the rows, so that a row starts only after the one above it is typed.
  let typed = 0;
  for (const [r, row] of rows.entries()) {
    let right = editor.left + pad + 78 * U;
    // Spaces advance both the position and the clock and are removed only afterwards. Filtering
    // them earlier would close the gaps between words.
    const signs = codeTokens(row)
      .flatMap(({ text, color }) =>
        [...text].map((sign) => {
          const width = cellsOf(sign) * CELL * px;
          right += width;
          typed += 1;
          return { sign, color, cx: right - width / 2, right, at: Math.round(420 + typed * step) };
        }),
      )
      .filter(({ sign }) => sign.trim());
    for (const [index, { sign, color, cx, right, at }] of signs.entries()) {
      // Each sign is an event of its own that starts at its typing time, so the movement of the
      // window is requested for that time.
      const glide = editor.move(at);
      // A letter wider than 0.55 em is narrowed to the cell: at 0.8 em the scale is 52 / 0.8 =
      // 65%. Wide signs are left alone, because they already count as 1.75 cells.
      const squeeze =
        !WIDE.test(sign) && infoEm(sign) > WIDEST_LETTER ? whole`\\fscx${(100 * CELL) / infoEm(sign)}` : '';
      const head = whole`\\an5\\pos(${cx},${rowY(r)})\\fs${px}\\1c${k.ass(WHITE)}${FONT_OF.body}${squeeze}\\bord0\\shad0`;
      k.event(head + NO_FADE + tween(0, 140, `\\1c${k.ass(color)}`) + glide, k.esc(sign), during(k, at));

      const next = signs[index + 1]?.at;
      // The last sign of an earlier row leaves no cursor behind. Only the last row keeps one, and
      // that one blinks.
      if (next === undefined && r < rows.length - 1) continue;
      const own = next === undefined ? blinks : next < k.ms ? NO_FADE : '';
      // The cursor stays until the next visible sign appears, so it waits in place while spaces
      // are typed. Without a next sign no duration is passed.
      k.shape(right + 2 * U, rowY(r), cursor, {
        an: 4,
        color: sceneLook(k).hot,
        tags: own + glide,
        ...during(k, at, next && next - at),
      });
    }
  }
  // typed ends at count, so this is when the last character appears.
  k.entered(420 + count * step);
}
