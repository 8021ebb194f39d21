/*
 * Pins how a title looks and where it stands, by building whole documents and reading their events
 * and styles. `build` merges a test's title into a title of two lines. The tests then take a row's
 * place from its `\pos` tag and its letter size from the style of the same name, and compare the
 * edges with the frame, the video, the captions or the brand row. Where the exact place matters,
 * the numbers are written out, so a change of sizes or distances shows up here.
 */
import { expect, test } from 'vitest';
import { assColorHex } from '#ass/ass-colour.ts';
import { contrastRatio } from '#ass/light-ink.ts';
import type { CaptionRenderOptions, PlayRes } from '#shared/render/caption-types.ts';
import { buildDocument } from '../testing/built-document.ts';
import type { TitleLike } from '../titles/title-style.ts';
import type { BrandRow } from './context.ts';

const TWO: TitleLike = { mode: 'fixed', line1: '하나', line2: '둘셋' };
const IVORY = { canvasBackground: 'ivory' } as const;

/**
 * The title is set after the options, so a title inside `options` would be ignored.
 */
const build = (
  title: TitleLike,
  options: CaptionRenderOptions = {},
  more: Parameters<typeof buildDocument>[2] = {},
) => buildDocument({}, { ...options, title: { ...TWO, ...title } as CaptionRenderOptions['title'] }, more);

/** Returns outline colour, border style, outline and shadow of a title's lines. */
const borders = (...given: Parameters<typeof build>) => {
  // The styles are stored without their name, so field 4 is the outline colour and fields 14 to 16
  // are border style, outline and shadow. A line without a style is left out, so the length of the
  // result is the number of lines drawn.
  const { styles } = build(...given);
  return ['TitleMain', 'TitleAccent', 'TitleSub'].flatMap((name) => {
    const fields = styles.get(name)?.split(',');
    return fields ? [[fields[4], ...fields.slice(14, 17)].join(' ')] : [];
  });
};
const onCanvas = (title: TitleLike, options: CaptionRenderOptions = {}) =>
  borders(title, { ...IVORY, ...options }, { layout: 'original-fit' });

test('letters that read on a light canvas stand bare, and the others get an outline', () => {
  // The two differ only in the outline's width, 0 or 8. ASS writes colours as alpha, blue, green,
  // red, and alpha 00 is opaque.
  const [bare, edged] = ['&H00181818 1 0 0', '&H00181818 1 8 0'];
  expect(onCanvas({})).toEqual([edged, edged]);
  expect(onCanvas({ line1Color: 'ink', line2Color: 'ink' })).toEqual([bare, bare]);
  expect(onCanvas({ line1Color: 'ink' })).toEqual([bare, edged]);
  // A width of 0 that the user chose wins over the automatic outline, even for light letters.
  expect(onCanvas({ outline: { width: 0, color: 'ink' } })).toEqual(['&H00281C14 1 0 0', '&H00281C14 1 0 0']);
  // In the default layout the canvas has no say, and the outline is black and translucent.
  expect(borders({})).toEqual(['&HAA000000 1 5 0', '&HAA000000 1 5 0']);
});

// At an aspect ratio of 1.2 the video is 900 pixels high in the square frame. That leaves 90 above
// it, too little for the title to stay on the canvas.
test('a title that reaches over the video relies on no canvas', () => {
  const square = { playRes: { x: 1080, y: 1080 }, sourceAspectRatio: 1.2 };
  // Dark letters have an outline in the canvas colour, light ones a black outline.
  expect(onCanvas({ line1Color: 'ink', sourceAspectRatio: 1.2 }, square)).toEqual([
    '&H00DDE9EF 1 8 0',
    '&H00181818 1 8 0',
  ]);
  const filled = borders({ line1Color: 'ink' }, IVORY, { layout: 'top-gradient' });
  expect(filled).toEqual(['&H00DDE9EF 1 8 0', '&H00181818 1 8 0']);
  const { events } = build(
    { sourceAspectRatio: 1.2, emphasisKeywords: [{ text: '하나', color: 'ink' }] },
    { ...IVORY, ...square },
    { layout: 'original-fit' },
  );
  // The word needs an outline of its own. Its line has light letters and so a dark outline, in
  // which a word in ink would be lost.
  expect(events[0]).toContain('{\\c&H281C14&\\3c&HDDE9EF&}하나');
});

test('boxes lie under all letters, one for each row', () => {
  const box = { titleBackground: 'box' } as const;
  const { events, styles } = build({}, box);
  // Border style 3 is the renderer's own box, here with a padding of 18, and 226 is the top margin
  // of the first row.
  expect(styles.get('TitleMain')).toContain(',3,18,0,8,80,80,226,1');
  // The first row runs from 226 to 312 and the second begins at 326, so their boxes meet at 319,
  // the middle. The outer edges keep the padding: 226 - 18 = 208 at the top and 432 at the bottom.
  // Both boxes have one colour and form one shape, so they don't overlap. The letters hide their
  // outline and shadow with alpha FF, or the renderer would draw its box a second time.
  expect(events).toEqual([
    '0 TitleTopBar 0 {\\an7\\pos(0,0)\\1c&H000000&\\1a&HAA&\\p1}' +
      'm 436 208 l 644 208 l 644 319 l 436 319 m 434 319 l 646 319 l 646 432 l 434 432{\\p0}',
    '1 TitleMain 0 {\\an8\\pos(540,226)}{\\3a&HFF&\\4a&HFF&}하나',
    '1 TitleAccent 0 {\\an8\\pos(540,326)}{\\3a&HFF&\\4a&HFF&}둘셋',
  ]);
  // Rows with a large distance have separate boxes.
  expect(build({ lineSpacing: 60 }, box).events[0]).toContain('l 644 330 l 436 330 m 434 368');
  // The renderer draws the box of a single row, and the boxes of fonts without measures.
  expect(build({ line2: '' }, box).events).toEqual(['1 TitleMain 0 {\\an8\\pos(540,226)}하나']);
  expect(build({ fontFamily: 'Own' }, box).events).toHaveLength(2);
  // Words in the same colour as their box would be invisible.
  const keywords = [{ text: '둘셋', color: 'yellow' }];
  const coloured = build({ boxColor: 'yellow', emphasisKeywords: keywords }, box).events;
  expect(coloured.at(-1)).toMatch(/}둘셋$/);
  // On a light box or outline they are darkened as far as they need to be.
  for (const { events } of [
    build({ boxColor: 'white', emphasisKeywords: keywords }, { ...box, backgroundStrength: 100 }),
    build({ outline: { color: 'white', width: 6 }, emphasisKeywords: keywords }),
  ]) {
    // Takes the colour from the tag right before the word and turns it into `#RRGGBB`, which the
    // contrast is computed from.
    const ink = assColorHex(/\\c(&H\w+&)[^}]*}둘셋/.exec(events.join())?.[1])!;
    expect(contrastRatio(ink, '#FFFFFF')).toBeGreaterThanOrEqual(3);
  }
});

test('letters can stand closer together, which a style cannot say', () => {
  const { events } = build({ letterSpacing: -4, glow: { color: 'cyan', width: 5 }, line2: '' });
  // The glow is an event of its own below the letters. Both need the same spacing, or the glow
  // would drift away from them.
  expect(events.map((event) => event.slice(event.indexOf('}') + 1))).toEqual([
    '{\\blur4\\fsp-4}하나',
    '{\\fsp-4}하나',
  ]);
});

test('bold and fonts of the user reach each line', () => {
  const fonts = (title: TitleLike, options: CaptionRenderOptions = {}) => {
    const { styles } = build(title, options);
    return ['TitleMain', 'TitleAccent'].map((name) => {
      // Field 0 is the font family and field 6 is bold, where ASS writes -1 for yes.
      const fields = styles.get(name)!.split(',');
      return `${fields[0]} ${fields[6]}`;
    });
  };
  expect(fonts({ bold: true }, { titleFontPreset: 'pretendard-light' })).toEqual([
    'Pretendard -1',
    'Pretendard -1',
  ]);
  // The preset of the second line wins over the family that the user chose for the title.
  expect(fonts({ fontFamily: 'Own x', line2FontPreset: 'jua' })).toEqual(['Own x 0', 'Jua 0']);
  expect(fonts({ fontFamily: 'Own', bold: true })[0]).toBe('Own -1');
});

test('a title at the bottom gives way to captions that have to stand there', () => {
  const topOf = (options: CaptionRenderOptions) => {
    const positionPreset = 'title-bottom-caption-top';
    const { events } = build(
      { line1: '제목', positionPreset },
      { textPositionPreset: positionPreset, ...options },
    );
    return Number(/^1 TitleMain .*?\\pos\(\d+,(\d+)\)/m.exec(events.join('\n'))?.[1]);
  };
  // The bar keeps the captions at the bottom, so the title goes back to 226, where it stands by
  // default.
  expect([topOf({}), topOf({ captionBackground: 'bar' })]).toEqual([1634, 226]);
});

test('long titles fit into every frame', () => {
  const frames: [string, PlayRes][] = [
    ['blur-background', { x: 1080, y: 1920 }],
    ['square-title', { x: 1080, y: 1080 }],
    ['original-fit', { x: 1920, y: 1080 }],
    ['bottom-info', { x: 1080, y: 1350 }],
  ];
  const long = '가'.repeat(60);
  for (const [layout, playRes] of frames) {
    for (const positionPreset of ['title-top-caption-bottom', 'title-bottom-caption-top'] as const) {
      const title = { line1: long, line2: '나 '.repeat(30), line3: long, size: 200, positionPreset };
      const { events, styles } = build(title, { playRes }, { layout });
      const rows = events.filter((event) => event.startsWith('1 Title'));
      expect(rows.length).toBeGreaterThanOrEqual(3);
      for (const row of rows) {
        const [, name, x, y, text] = /^1 (\w+) 0 \{\\an\d\\pos\((\d+),(\d+)\)\}(.*)$/.exec(row)!;
        const size = Number(styles.get(name!)!.split(',')[1]);
        // Counts each character, even a space, as wide as the letters are high.
        const width = text!.length * size;
        // With alignment 9, `x` is the right edge of the row. Otherwise the row is centred on it.
        const left = Number(x) - (styles.get(name!)!.includes(',9,') ? width : width / 2);
        expect(left).toBeGreaterThanOrEqual(0);
        expect(left + width).toBeLessThanOrEqual(playRes.x);
        expect(Number(y) + size).toBeLessThanOrEqual(playRes.y);
      }
    }
  }
});

test("in an upright frame, a title that stands beside the platforms' buttons leaves room for them", () => {
  const rightEdge = (line2?: string) => {
    const title = { line1: '면접에서 계속 떨어지는 이유', line2, scale: 110 } as const;
    const { events } = build(
      { ...title, positionPreset: 'title-middle-caption-bottom' },
      { titleBackground: 'box' },
      { layout: 'top-gradient' },
    );
    // The first event is the shape of the boxes, and the number after `m` or `l` is an x. The edge
    // measured is therefore that of the box, with its padding, and not that of the letters.
    return Math.max(...[...events[0]!.matchAll(/[ml] (\d+) /g)].map(([, x]) => Number(x)));
  };
  // 0.86 of 1080 is 928.8, so about 151 pixels stay free at the right.
  expect(rightEdge()).toBeLessThan(0.86 * 1080);
  expect(rightEdge('진짜 이유는 하나뿐이에요')).toBeLessThan(0.86 * 1080);
});

test('in an upright frame a long title stays between what platforms write and the picture', () => {
  const long = { line1: '면접에서 떨어지는 사람들', line2: '진짜 이유는 하나뿐이에요', size: 190 };
  // One step of `offsetY` is 8 pixels. At 15 the upper limit goes down by 120, from 840 to 960,
  // but the lower one only by 48, so the title has less height to fill.
  const cases: [layout: string, more: TitleLike, top: number, bottom: number][] = [
    ['original-fit', {}, 190, 610],
    ['square-title', {}, 190, 390],
    ['bottom-info', { positionPreset: 'bottom-info', offsetY: -43 }, 1290, 1536],
    // Below the chin, above captions at their usual place.
    ['top-gradient', { positionPreset: 'title-middle-caption-bottom' }, 840, 1400],
    // Moved down, it still ends above a single row, which stands as high as the first of two.
    ['top-gradient', { positionPreset: 'title-middle-caption-bottom', offsetY: 15 }, 960, 1448],
  ];
  for (const [layout, more, top, bottom] of cases) {
    const options: CaptionRenderOptions =
      layout === 'top-gradient' ? { captionOffsetY: -30, captionLineMode: 'one' } : {};
    const { events, styles } = build({ ...long, ...more }, options, { layout });
    // Only a part of each row's height counts: a row at 1000 with size 100 reaches from 1012.6 to
    // 1086.4. Events that aren't title letters give no entry.
    const rows = events.flatMap((event) => {
      const [, name, y] = /^1 (Title\w+) 0 .*?\\pos\(\d+,(\d+)\)/.exec(event) ?? [];
      const size = Number(styles.get(name ?? '')?.split(',')[1]);
      return name ? [[Number(y) + 0.126 * size, Number(y) + 0.864 * size]] : [];
    });
    expect(Math.min(...rows.flat()), layout).toBeGreaterThanOrEqual(top);
    expect(Math.max(...rows.flat()), layout).toBeLessThanOrEqual(bottom);
  }
});

test('a title at the left begins exactly above captions that begin almost there', () => {
  for (const [offsetX, x] of [
    [-2, 42],
    [4, 97],
  ] as const) {
    // The captions are set alike for both offsets, so only the title's own shift differs.
    const options = { playRes: { x: 1080, y: 1080 }, captionAlign: 'left' } as const;
    const { events } = build({ align: 'left', offsetX }, options, { layout: 'original-fit' });
    expect(events.join('\n')).toContain(`\\pos(${x},`);
  }
});

test('a low title stands where the user moves it, in its own size', () => {
  // The smallest offset puts the row at 1634 - 400 = 1234. The size stays 76 on the whole way, so
  // moving the title never shrinks it.
  for (const offsetY of [-50, -43, -32, -22, -21, 0]) {
    const { events, styles } = build(
      { positionPreset: 'bottom-info', offsetY },
      {},
      { layout: 'bottom-info' },
    );
    expect(events[0]).toContain(`\\pos(540,${1634 + 8 * offsetY})`);
    expect(styles.get('TitleMain')).toContain(',76,');
  }
});

test('a title moves down as far as the user says, however long it is, but not out of the frame', () => {
  const topsOf = (line1: string, layout: string) =>
    [0, 10, 50].map((offsetY) => {
      const { events } = build({ ...TWO, line1, offsetY }, {}, { layout });
      return events.flatMap((event) => Number(/^1 Title.*\\pos\(\d+,(\d+)\)/.exec(event)?.[1] ?? []));
    });
  for (const layout of ['blur-background', 'original-fit']) {
    for (const line1 of ['하나', '하나 '.repeat(10)]) {
      // Ten steps are 80 pixels and fifty are 400. The longer text has to move by the same amount,
      // with all its rows.
      const [usual, lower, lowest] = topsOf(line1, layout);
      expect(lower).toEqual(usual!.map((top) => top + 80));
      expect(lowest).toEqual(usual!.map((top) => top + 400));
    }
  }
  // With 120 syllables the full shift no longer fits. The last row must still begin more than 100
  // pixels above the lower edge.
  const [, , lowest] = topsOf('하나 '.repeat(60), 'blur-background');
  expect(Math.max(...lowest!)).toBeLessThan(1820);
});

test.each(['original-fit', 'blur-background'])(
  'a title ends above the video, whatever the frame: %s',
  (layout) => {
    const title = {
      line1: '새벽 시장에서 찾은 진짜',
      line2: '할머니 손맛 국밥집',
      size: 150,
      sourceAspectRatio: 16 / 9,
    };
    for (const playRes of [
      { x: 1080, y: 1920 },
      { x: 1080, y: 1440 },
      { x: 1080, y: 1350 },
      { x: 1080, y: 1080 },
    ]) {
      const { events, styles } = build(title, { playRes, sourceAspectRatio: 16 / 9 }, { layout });
      const bottoms = events.flatMap((event) => {
        const [, name, y] = /^1 (Title\w+) 0 \{\\an\d\\pos\(\d+,(\d+)\)/.exec(event) ?? [];
        return name ? Number(y) + Number(styles.get(name)!.split(',')[1]) : [];
      });
      // Without rows the maximum below would be minus infinity and would pass, so at least two are
      // required.
      expect(bottoms.length).toBeGreaterThan(1);
      // A 16:9 video is 607.5 pixels high at a width of 1080. Its upper edge is at 656.25 in the
      // tallest frame, but at 236.25 in the square one.
      expect(Math.max(...bottoms), `${playRes.y}`).toBeLessThan((playRes.y - (1080 * 9) / 16) / 2);
    }
  },
);

test('on a wide frame a title stands beside an upright video, not on its edge', () => {
  const playRes = { x: 1920, y: 1080 };
  const lefts = (layout: string) => {
    const title = { line1: '새벽 시장에서 찾은 국밥집', line2: '' };
    const { events, styles } = build(title, { playRes, sourceAspectRatio: 9 / 16 }, { layout });
    const size = Number(styles.get('TitleMain')!.split(',')[1]);
    return events.map((event) => {
      const [, x, text] = /pos\((\d+),\d+\)\}(.*)$/.exec(event)!;
      // The title is aligned to the right here, so its width goes off to the left of `x`.
      return Number(x) - text!.length * size;
    });
  };
  // An upright video is 607.5 pixels wide at a height of 1080, so it ends at 1263.75.
  const right = (1920 + (1080 * 9) / 16) / 2;
  for (const layout of ['original-fit', 'blur-background'])
    expect(Math.min(...lefts(layout)), layout).toBeGreaterThanOrEqual(right);
  // In this layout the title does reach over that edge, so the rule belongs to the other two
  // layouts.
  expect(Math.min(...lefts('top-gradient'))).toBeLessThan(right);
});

test('on a wide frame a long title grows with its size, in more rows where it must', () => {
  const text = { line1: '새벽에 일어난 사람이', line2: '삼 년 만에 알게 된 것', room: 45 };
  const drawnAt = (size: number) => {
    const { styles, events } = build({ ...text, size }, { playRes: { x: 1920, y: 1080 } });
    return { letters: Number(styles.get('TitleMain')!.split(',')[1]), rows: events.length };
  };
  // A size 1.5 times as large gives letters of 77 instead of 94.5, because the column is narrow.
  // Without the third row they could not even grow that far.
  expect(drawnAt(100)).toEqual({ letters: 63, rows: 2 });
  expect(drawnAt(150)).toEqual({ letters: 77, rows: 3 });
});

test('beside a close speaker, a long title of one line has letters as large as captions', () => {
  const title = {
    line1: '아이가 밥을 안 먹을 때 제가 제일 먼저 바꾼 한 가지',
    line2: '',
    room: 35,
    size: 150,
  };
  const { styles, events } = build(title, { playRes: { x: 1920, y: 1080 } });
  const sizeOf = (style: string) => Number(styles.get(style)!.split(',')[1]);
  // The pattern is greedy and removes everything up to the last tag, which leaves the words of
  // each row.
  expect(events.map((event) => event.replace(/^.*\}/, ''))).toEqual([
    '아이가 밥을',
    '안 먹을 때',
    '제가 제일 먼저',
    '바꾼 한 가지',
  ]);
  // The captions' style is in the document even when there are no captions, so it can be compared.
  expect(sizeOf('TitleMain')).toBeGreaterThanOrEqual(sizeOf('Default'));
});

test('the boxes of three lines end above a square video', () => {
  const title = { line3: '셋', boxColor: 'yellow' } as const;
  const { events } = build(title, { titleBackground: 'box' }, { layout: 'square-title' });
  // A number followed by the next command or by a closing tag is the second of its point, so these
  // are the y values of the corners.
  const edges = events.flatMap((event) =>
    /TitleTopBar/.test(event) ? (event.match(/ \d+(?= [lm{]|\{)/g) ?? []) : [],
  );
  expect(edges.length).toBeGreaterThan(3);
  // The square video begins at 420.
  expect(Math.max(...edges.map(Number))).toBeLessThanOrEqual((1920 - 1080) / 2);
});

test('a title at the bottom grows up to the captions or the video, not over them', () => {
  const captions = [{ startSeconds: 0, endSeconds: 5, text: '자막' }];
  const title = { ...TWO, line1: '가'.repeat(40), line2: '나'.repeat(40) } as CaptionRenderOptions['title'];
  const topOf = (options: CaptionRenderOptions) => {
    // `build` passes no captions, so this test calls `buildDocument` itself. The smallest y is the
    // top row, since a title at the bottom grows upwards.
    const { events } = buildDocument({ captions }, { title, ...options }, { layout: 'bottom-info' });
    const tops = events.flatMap((event) => /^1 Title.*pos\(540,(\d+)\)/.exec(event)?.[1] ?? []);
    return Math.min(...tops.map(Number));
  };
  // Captions end 500 pixels above the lower edge.
  expect(topOf({})).toBeGreaterThan(1420);
  // On a square frame they stand on the video, which ends at 689.
  expect(topOf({ playRes: { x: 1080, y: 1080 }, captionOffsetY: -50 })).toBeGreaterThan(689);
});

test('hashtags stand under the title, with room for them above the video', () => {
  const emphasisKeywords = [{ text: '하늘', color: 'white' }];
  const { events, styles } = build({ tagColor: 'cyan', emphasisKeywords });
  // The second row ends at 414, and the hashtags follow at 440. They come from the emphasis
  // keywords, even from a word that the title doesn't contain, but need a `tagColor` to be drawn.
  expect(events.at(-1)).toBe('1 TitleTags 0 {\\an8\\pos(540,440)}#하늘');
  expect(styles.get('TitleTags')).toContain('Pretendard Black,69,&H00F9E867');
  expect(build({ emphasisKeywords }).styles.has('TitleTags')).toBe(false);
});

test('a brand row takes its corner, and the title moves below it', () => {
  // A stand-alone brand row with fixed answers. The reserve of 200 is what the title must respect,
  // and a null from `brandBodyX` lets it keep its own x.
  const brandRow: BrandRow = {
    getBrandOverlayLayout: ({ playRes }) => ({
      placement: 'top-right',
      mark: null,
      markSize: 0,
      fontSize: 36,
      text: { an: 4, x: playRes.x - 300, y: 80 },
      cta: null,
    }),
    brandTextWidth: () => 200,
    brandTopReserve: () => 200,
    brandBodyX: () => null,
    buildBrandOverlayAss: ({ brandName, onLight, fontFamily }) => ({
      style: `Style: BrandMark,${fontFamily},${onLight}`,
      event: `Dialogue: 3,0,0,BrandMark,,0,0,0,,${brandName}`,
      ctaEvent: null,
    }),
    brandNameMeasurer: () => null,
  };
  const brandOverlay = {
    brandName: '채널',
    markPath: null,
    placement: 'auto',
    size: 'normal',
    template: null,
  } as const;
  const wide = { playRes: { x: 1920, y: 1080 }, brandOverlay };
  const { events, styles } = build({}, wide, { services: { brandRow } });
  // The first row begins at the reserve of 200, and the name lies on layer 3, above the title's
  // letters.
  expect(events).toEqual([
    '1 TitleMain 0 {\\an9\\pos(1824,200)}하나',
    '1 TitleAccent 0 {\\an9\\pos(1824,268)}둘셋',
    '3 BrandMark 0 채널',
  ]);
  // The style made above carries the font and `onLight`, so this shows what the document passed
  // on.
  expect(styles.get('BrandMark')).toBe('Pretendard,false');
  // A channel's name without title and captions is still drawn.
  expect(buildDocument({}, wide, { services: { brandRow } }).events).toEqual(['3 BrandMark 0 채널']);
});

test('a label in the colour of the canvas is drawn only over the video, and makes no title smaller', () => {
  const title = {
    line1: '새벽에 일어난 사람이 삼 년 만에',
    line2: '알게 된 것',
    size: 190,
    outline: { color: '#20402f', width: 6 },
  } as const;
  const titleIn = (playRes: { x: number; y: number }, titleBackground: 'box' | 'none') => {
    const options = {
      titleBackground,
      playRes,
      canvasBackground: '#20402f',
      sourceAspectRatio: 16 / 9,
    } as const;
    const { events, styles } = build(title, options, { layout: 'original-fit' });
    return {
      size: styles.get('TitleMain')!.split(',')[1],
      hasLabel: events.some((event) => /TitleTopBar/.test(event)),
    };
  };
  const square = { x: 1080, y: 1080 };
  // In the square frame the title stands on the canvas above the video, where a label of the same
  // colour could not be seen. Size and label must both equal those of a title without a box, so no
  // room is kept for its padding.
  expect(titleIn(square, 'box')).toEqual(titleIn(square, 'none'));
  // Here the 16:9 video fills the whole frame and hides the canvas, so the label is visible and
  // has to be drawn.
  expect(titleIn({ x: 1920, y: 1080 }, 'box').hasLabel).toBe(true);
});
