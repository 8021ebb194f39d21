/*
 * Checks the ASS subtitle document that is built from captions, titles, translations and layers.
 * Most tests go through `build`, which fills in one short caption and returns the text together
 * with its parsed styles and events. An event is compared as its layer, style, vertical margin and
 * text, and a style as its fields after the name, so the font size has index 1 and the vertical
 * margin is next to last. Expected positions refer to a frame of 1080×1920 unless a test sets
 * `playRes`.
 */
import { expect, onTestFinished, test } from 'vitest';
import { assColorHex } from '#ass/ass-colour.ts';
import { contrastRatio } from '#ass/light-ink.ts';
import { setOwnFontCoverage } from '#media/font-coverage.ts';
import type { Layer } from '#shared/project/project-types.ts';
import type {
  CaptionEvent,
  CaptionRenderOptions,
  RenderCandidate,
  RenderCaption,
} from '#shared/render/caption-types.ts';
import { buildDocument, MEASURED } from '../testing/built-document.ts';
import type { TitleLike } from '../titles/title-style.ts';
import { buildAssDocument } from './ass-document.ts';

/**
 * The scale of 103 % is part of the height of a line, so the positions below count 82 × 1.03 =
 * 84.46 pixels for one.
 */
const BASE = '\\fscx103\\fscy103\\blur0.35';
const HEAD = `{\\fad(18,28)${BASE}}`;

const ONE: Partial<RenderCaption> = { startSeconds: 1, endSeconds: 3, text: '안녕 하늘', id: 'a' };
/**
 * Has two lines only where `preserveCaptionCues` is set, as the break is in the cues. The cues
 * also lack the last syllable of `text`, which shows which of the two was drawn.
 */
const TWO: Partial<RenderCaption> = {
  ...ONE,
  text: '오늘은 정말 중요한 이야기를',
  cues: ['오늘은 정말\n중요한 이야기'],
};

const build = (options: CaptionRenderOptions = {}, captions = [ONE], layout?: string) =>
  buildDocument({ captions }, options, { layout });
const fixed = (title: TitleLike) => ({ title: { mode: 'fixed', ...title } }) as CaptionRenderOptions;

test('a clip without choices has the plain document', () => {
  // The caption ends at second 3 but stays on screen until 3.40. Its event has a margin of 240,
  // which overrides the 158 of the style: a single line stands one font size of 82 higher than the
  // lower line of two.
  expect(build().text).toBe(`[Script Info]
ScriptType: v4.00+
PlayResX: 1080
PlayResY: 1920
ScaledBorderAndShadow: yes
YCbCr Matrix: None
WrapStyle: 2

[V4+ Styles]
Format: Name, Fontname, Fontsize, PrimaryColour, SecondaryColour, OutlineColour, BackColour, Bold, Italic, Underline, StrikeOut, ScaleX, ScaleY, Spacing, Angle, BorderStyle, Outline, Shadow, Alignment, MarginL, MarginR, MarginV, Encoding
Style: Default,Pretendard,82,&H00FFFFFF,&H000000FF,&HDD000000,&H99000000,-1,0,0,0,100,100,0,0,1,8,3,2,88,88,158,1
Style: TitleMain,Pretendard Black,86,&H00FFFFFF,&H000000FF,&HAA000000,&H88000000,-1,0,0,0,100,100,0,0,1,5,0,8,80,80,226,1
Style: TitleAccent,Pretendard Black,88,&H0000F5FF,&H000000FF,&HAA000000,&H88000000,-1,0,0,0,100,100,0,0,1,5,0,8,80,80,326,1
Style: TitleTopBar,Arial,1,&H88000000,&H000000FF,&H88000000,&H88000000,0,0,0,0,100,100,0,0,1,0,0,7,0,0,0,1
Style: CaptionBar,Arial,1,&H88000000,&H000000FF,&H88000000,&H88000000,0,0,0,0,100,100,0,0,1,0,0,7,0,0,0,1
Style: WordBox,Arial,1,&H2600F5FF,&H000000FF,&H2600F5FF,&H2600F5FF,0,0,0,0,100,100,0,0,1,0,0,7,0,0,0,1

[Events]
Format: Layer, Start, End, Style, Name, MarginL, MarginR, MarginV, Effect, Text
Dialogue: 2,0:00:01.00,0:00:03.40,Default,,0,0,240,,${HEAD}안녕 하늘
`);
});

test('texts whose chosen font is gone are drawn and measured as without it', () => {
  const text = { id: 't', kind: 'text', text: '말', from: 0, to: 2, x: 0.5, y: 0.5, color: 'white' } as Layer;
  // Names the same font for the title, caption, translation and layer, so one comparison covers
  // the four places.
  const drawn = (family?: string) =>
    build({
      ...fixed({ line1: '아주 긴 제목이라서 두 줄이 되어야 하는 제목입니다', fontFamily: family }),
      captionFontFamily: family,
      captionBilingual: 'below',
      translationFontFamily: family,
      translationsById: { a: { language: 'en', text: 'Hello' } },
      layers: [{ ...text, fontFamily: family } as Layer],
    }).text;
  // An empty map means that no font of the user's own is there, so 'Gone' can't be found. The
  // setting outlasts the call and is therefore reset when the test ends, even if it fails.
  setOwnFontCoverage(new Map());
  onTestFinished(() => setOwnFontCoverage(null));
  expect(drawn('Gone')).toBe(drawn());
});

test('hidden captions stay away, and only a clip that never had any shows its hook', () => {
  // Calls the builder directly, because these tests need a candidate without captions and the null
  // that stands for an empty document.
  const draw = (candidate: Partial<RenderCandidate>, options: CaptionRenderOptions = {}) =>
    buildAssDocument({ endSeconds: 3, ...candidate }, null, 'blur-background', options, MEASURED).text;
  // An empty text is a caption that was hidden, which differs from having no captions at all.
  const hidden = { segments: [{ captions: [{ text: '' }] }] } as unknown as Partial<RenderCandidate>;
  expect(draw({ hook: '첫마디', ...hidden })).toBeNull();
  expect(draw({})).toBeNull();
  // The hook is shown from 0 to the end of the clip at second 3, and its line break becomes `\N`.
  expect(draw({ hook: '첫\n마디', title: '제목' })).toContain(
    'Dialogue: 2,0:00:00.00,0:00:03.00,Default,,0,0,158,,첫\\N마디\n',
  );
  expect(draw(hidden, fixed({ line1: '제목' }))).toContain('TitleMain,,0,0,0,,{\\an8\\pos(540,226)}제목');
});

test('captions that are off take everything of theirs along, and leave the title', () => {
  const { events } = build({
    captionStyle: 'none',
    captionBackground: 'bar',
    captionAnimation: 'box',
    ...fixed({ line1: '제목' }),
  });
  expect(events).toEqual(['1 TitleMain 0 {\\an8\\pos(540,226)}제목']);
  // So does a line that a card in the picture says.
  expect(
    build({ captionBackground: 'bar', captionsOnCards: ['a'], ...fixed({ line1: '제목' }) }).events,
  ).toEqual(events);
  // A merged caption stays if just one of its ids is on a card, since the words of the other would
  // be lost.
  const joined = { ...ONE, mergedCaptionIds: ['a', 'next scene'] };
  expect(build({ captionsOnCards: ['a'] }, [joined]).events, 'no card says its last words').toHaveLength(1);
});

test('outline rings are copies at the same place, unless the caption slides into it', () => {
  const captionOutlines = [2, 3].map((width) => ({ width, color: 'white' as const }));
  const ring = (width: number) => `\\bord${width}\\3a&H00&\\3c&HFFFFFF&`;
  // Widths add up from the inside: the outer ring is 2 + 3 = 5 wide and comes first, so that the
  // inner one is painted over it. Both are pinned to 1920 − 240 = 1680, because libass would
  // otherwise move events of the same layer apart.
  expect(build({ captionOutlines }).events).toEqual([
    `2 Default 240 {\\an2\\pos(540,1680)}{${ring(5)}\\shad0}${HEAD}안녕 하늘`,
    `2 Default 240 {\\an2\\pos(540,1680)}{${ring(2)}}${HEAD}안녕 하늘`,
  ]);
  const sliding = build({ captionOutlines, captionAnimation: 'slide-up' }).events;
  // An event obeys one `\pos` or `\move`, so the slide replaces the pin. It ends at the same
  // height of 1680.
  expect(sliding[1]).toBe(`2 Default 240 {${ring(2)}}${HEAD}{\\move(540,1710,540,1680,0,150)}안녕 하늘`);

  const warnings: string[] = [];
  const boxed = { captionStyle: 'box', captionBackground: 'box' } as const;
  build({ ...boxed, captionOutlines, onCaptionWarning: (code) => warnings.push(code) });
  // There is one warning for the caption, not one for each of the two rings.
  expect(warnings).toEqual(['outlines-unavailable']);
});

test('line spacing draws each line at a place of its own', () => {
  // Returns the position tag of each event, or undefined where the event has none and the margins
  // place it.
  const places = (options: CaptionRenderOptions, captions = [TWO]) =>
    build({ captionLineSpacing: 10, preserveCaptionCues: true, ...options }, captions).events.map(
      (event) => /\{\\an\d\\(?:pos|move)[^}]*\}/.exec(event)?.[0],
    );
  // A line is 82 × 1.03 pixels high.
  expect(places({})).toEqual(['{\\an2\\pos(540,1667.54)}', '{\\an2\\pos(540,1762)}']);
  // Aligned to the top, the first line is at the margin of 158 and the second 84.46 + 10 = 94.46
  // below it. The x position is 1080 − 88 = 992.
  expect(places({ captionAlign: 'right', textPositionPreset: 'title-bottom-caption-top' })).toEqual([
    '{\\an9\\pos(992,158)}',
    '{\\an9\\pos(992,252.46)}',
  ]);
  // The slide uses whole pixels: 1667.54 becomes 1668, and the start is 30 below that.
  expect(places({ captionAnimation: 'slide-up' })[0]).toBe('{\\an2\\move(540,1698,540,1668,0,150)}');
  // Spacing has no effect on a single line, so it isn't pinned.
  expect(places({}, [ONE])).toEqual([undefined]);
});

test('a single frame shows every caption as it stands', () => {
  const still = { staticFrame: true, captionAnimation: 'karaoke' } as const;
  // The fade and the karaoke tags are gone, since a frame taken at their start could show the
  // caption half visible.
  expect(build(still).events).toEqual([`2 Default 240 {${BASE}}안녕 하늘`]);
});

test('translucent boxes never lie on each other', () => {
  const boxed = { captionStyle: 'box', captionBackground: 'box', preserveCaptionCues: true } as const;
  // A single line in one colour uses the renderer's own box.
  expect(build(boxed).events).toEqual([`2 Default 238 ${HEAD}안녕 하늘`]);

  // In ASS, an alpha of FF is fully transparent. These tags hide the outline and shadow, of which
  // the box is made, or show them again.
  const off = '\\3a&HFF&\\4a&HFF&';
  const on = '\\3a&H88&\\4a&H00&';
  const pin = '2 Default 158 {\\an2\\pos(540,1762)}';
  // The letters are invisible here, but both lines are still written out, so that the visible box
  // has the same place and width as in the whole caption.
  const lines = (first: string, second: string) =>
    `{\\1a&HFF&}{${first}}오늘은 정말\\N{${second}}중요한 이야기`;
  // The first two events draw one box each and are clipped at the same height of 1680, so no pixel
  // is covered twice and darkened. The third draws the letters on top, without boxes.
  expect(build(boxed, [TWO]).events).toEqual([
    `${pin}${HEAD}{\\clip(0,0,1080,1680)}${lines(on, off)}`,
    `${pin}${HEAD}{\\clip(0,1680,1080,1920)}${lines(off, on)}`,
    `${pin}{${off}}${HEAD}오늘은 정말\\N중요한 이야기`,
  ]);
  // The line between the two boxes moves with a caption that moves and grows.
  const [moving] = build({ ...boxed, captionAnimation: 'elevate-group' }, [TWO]).events;
  // A clip has fixed coordinates and doesn't follow the text, so it needs a transition of its own,
  // here from 1766 to 1680 in 260 ms.
  expect(moving).toContain('{\\clip(0,0,1080,1766)\\t(0,260,\\clip(0,0,1080,1680))}');
  // Both grow from nothing together.
  const growing = build({ ...boxed, captionAnimation: 'bounce-group' }, [TWO]).events;
  for (const event of growing) expect(event).toMatch(/\\fscx0\\fscy0\\t\(0,140,/);
  // A coloured word starts a box of its own, and so does the reset after it.
  const emphasisKeywords = [{ text: '안녕', color: 'white' }];
  const [box, caption] = build({ ...boxed, emphasisKeywords }).events;
  // The box comes from an event without the coloured word, so it stays in one piece. Its position
  // is 1920 − 238 = 1682.
  expect(box).toBe(`2 Default 238 {\\an2\\pos(540,1682)}${HEAD}{\\1a&HFF&}{${on}}안녕 하늘`);
  // `\r` also undoes the tags at the start of the event. Without `off` and `BASE` after it, the
  // box would return and the rest of the line would lose its scale.
  expect(caption).toContain(`{\\c&HFFFFFF&}안녕{\\rDefault${off}${BASE}} 하늘`);
});

test('a translation stands beside the whole caption and folds when it is long', () => {
  // Returns the font size, then the vertical margin with the encoding, then the event of the
  // translation, which follows that of the caption.
  const translate = (text: string, options: CaptionRenderOptions, language = 'en') => {
    const { styles, events } = build({ translationsById: { a: { language, text } }, ...options });
    return [
      styles.get('Translation')?.split(',').slice(1, 2)[0],
      styles.get('Translation')?.split(',').slice(-2).join(),
      events[1],
    ];
  };
  // The font size is 82 × 0.78 = 64. The caption is one line of 82 × 1.03 above a margin of 240.
  expect(translate('Hi', { captionBilingual: 'above' })).toEqual(['64', '261,1', '2 Translation 341 Hi']);
  expect(translate('Hi', { captionBilingual: 'below' })).toEqual(['64', '78,1', '2 Translation 78 Hi']);
  // Arabic is drawn at 64 × 1.5 = 96, and the margin shrinks by the same 32 pixels, from 78 to 46.
  // The encoding −1 lets libass take the direction from the text.
  expect(translate('Hi', { captionBilingual: 'below' }, 'ar')).toEqual([
    '64',
    '78,-1',
    '2 Translation 46 {\\fs96}\u200fHi',
  ]);
  expect(translate('Hello lovely sky', { captionBilingual: 'below' })[2]).toBe(
    '2 Translation 78 Hello\\Nlovely sky',
  );
  // In a still picture, a short translation is placed as high as the longest translation of the film requires.
  const filmCaptions = [{ translationText: 'Hello lovely sky' } as CaptionEvent];
  // The longest translation folds into two lines, so the short one is raised by one line of 64: 78
  // + 64 = 142.
  expect(translate('Hi', { captionBilingual: 'below', filmCaptions })[2]).toBe('2 Translation 142 Hi');
  expect(build({ captionBilingual: 'above' }).events).toHaveLength(1);
  // The outlines of the translation and a caption of two lines touch. Without a position tag libass would move the
  // translation above the caption.
  const translationsById = { a: { language: 'en', text: 'Hi' } };
  const { events } = build({ translationsById, captionBilingual: 'below' }, [TWO]);
  // The pin is at 1920 − 78 = 1842, exactly where the margin would place it.
  expect(events[1]).toBe('2 Translation 78 {\\an2\\pos(540,1842)}Hi');
});

test('right-to-left captions are marked after their tags and after every break', () => {
  const { events, styles } = build(
    { captionRtl: true, preserveCaptionCues: true, ...fixed({ line1: '제목' }) },
    [TWO],
  );
  // The mark follows the tags and is repeated after `\N`, as each line needs a direction of its
  // own. The title is not marked.
  expect(events).toEqual([
    '1 TitleMain 0 {\\an8\\pos(540,226)}제목',
    `2 Default 158 ${HEAD}\u200f오늘은 정말\\N\u200f중요한 이야기`,
  ]);
  expect(styles.get('Default')).toMatch(/,-1$/);
});

test('on a light canvas captions turn dark, unless they have a place or a box of their own', () => {
  // Tells whether the style has the dark ink. ASS writes colours as alpha, blue, green, red, so
  // `&H00281C14` is an opaque #141C28.
  const ink = (options: CaptionRenderOptions, playRes = { x: 1080, y: 1920 }) => {
    const look = { canvasBackground: 'ivory', sourceAspectRatio: 16 / 9, playRes, ...options } as const;
    return build(look, [ONE], 'original-fit').styles.get('Default')?.includes('&H00281C14');
  };
  expect([ink({}), ink({ captionPositionY: 10 }), ink({ captionBackground: 'card' })]).toEqual([
    true,
    false,
    false,
  ]);
  // On a square frame the caption stands below a wide video, and over a square one.
  const square = { x: 1080, y: 1080 };
  // A 16:9 video is 607.5 high on this frame and leaves about 236 pixels of canvas below it. A
  // square video fills the frame, so the caption stands on the picture and not on the light
  // canvas.
  expect([ink({}, square), ink({ sourceAspectRatio: 1 }, square)]).toEqual([true, false]);
  // Dark letters need a firm light edge there.
  const dark = {
    canvasBackground: 'ivory',
    captionColor: 'ink',
    playRes: square,
    sourceAspectRatio: 1,
  } as const;
  // An alpha of 18 is almost opaque, unlike the faint DD.
  expect(build(dark, [ONE], 'original-fit').styles.get('Default')).toContain('&H18FFFFFF');
  // A light colour that the user chose gets a dark outline.
  for (const captionColor of ['white', 'yellow', '#FFE08A'] as const) {
    const light = { canvasBackground: 'white', sourceAspectRatio: 16 / 9, captionColor } as const;
    expect(build(light, [ONE], 'original-fit').styles.get('Default')).not.toContain('&HDDFFFFFF');
  }
});

test('marked words on a white box are darkened only where it stays light over a dark scene', () => {
  const emphasisKeywords = [{ text: '하늘', color: 'yellow' }];
  // Finds the colour tag right before the marked word and returns it as a usual hex colour.
  const inkOn = (backgroundStrength: CaptionRenderOptions['backgroundStrength']) => {
    const box = { captionStyle: 'box', captionBackground: 'box', captionBoxColor: 'white' } as const;
    const { events } = build({ ...box, backgroundStrength, emphasisKeywords });
    return assColorHex(/\\c(&H\w+&)[^}]*}하늘/.exec(events.join())?.[1])!;
  };
  // This is the plain yellow, so nothing was darkened.
  for (const strength of ['light', 'normal', 50] as const) expect(inkOn(strength)).toBe('#FFF500');
  // The second value is the white box over a black scene: at a strength of 90 it has 90 % of full
  // white, which is #E6E6E6. Over a white scene it is white at any strength, so the ink must reach
  // a contrast of 3 against both.
  for (const [strength, overBlack] of [
    ['strong', '#999999'],
    [90, '#E6E6E6'],
    [100, '#FFFFFF'],
  ] as const)
    for (const behind of [overBlack, '#FFFFFF'])
      expect(contrastRatio(inkOn(strength), behind), `${strength} ${behind}`).toBeGreaterThanOrEqual(3);
});

test('captions under the video move down where it reaches lower, and titles know its shape', () => {
  const marginV = (sourceAspectRatio: number, options: CaptionRenderOptions = {}) =>
    build({ sourceAspectRatio, ...options }, [ONE], 'original-fit')
      .styles.get('Default')
      ?.split(',')
      .at(-2);
  // The square video leaves (1920 − 1080) / 2 = 420 pixels below it, and the margin is half of
  // that. The wider videos end higher up, and so their captions stand higher.
  expect([16 / 9, 4 / 3, 1, 9 / 16].map((aspect) => marginV(aspect))).toEqual(['430', '396', '210', '210']);
  // Each of the user's steps moves them by five pixels from there.
  expect([-2, 2].map((captionOffsetY) => marginV(4 / 3, { captionOffsetY }))).toEqual(['406', '386']);
  // On a square frame the only line stands in the middle of the room below the video.
  const square = { sourceAspectRatio: 16 / 9, playRes: { x: 1080, y: 1080 }, captionScale: 1.2 };
  for (const layout of ['original-fit', 'blur-background']) {
    const fields = build(square, [ONE], layout).styles.get('Default')!.split(',');
    const [size, margin] = [Number(fields[1]), Number(fields.at(-2))];
    // The room below the video is 236 pixels high. The margin of the style is that of two lines,
    // and a single line is raised by one font size. Its middle is another half size higher, hence
    // 1.5 sizes above the margin.
    expect(Math.abs(margin + 1.5 * size - 236 / 2), layout).toBeLessThan(6);
  }
  const title = fixed({ line1: '제목' });
  // Takes the last number of the position tag, which is the y of the title.
  const top = (sourceAspectRatio: number) =>
    build({ sourceAspectRatio, ...title }, [], 'original-fit').events[0]?.match(/\d+(?=\)})/)?.[0];
  expect([top(16 / 9), top(9 / 16)]).toEqual(['292', '176']);
});
