// What the sheets of scripts/stills.mjs show. `options` are the caption and title choices of a clip.

const WORDS = [
  ['오늘은', 0, 0.42],
  ['정말', 0.42, 0.8],
  ['중요한', 0.85, 1.3],
  ['이야기를', 1.3, 1.75],
  ['꼭', 1.8, 2],
  ['해드리려고', 2, 2.6],
  ['합니다', 2.6, 3],
].map(([text, from, to]) => ({ text, from, to }));

/** A clip with a spoken line that fills two rows. */
export const CLIP = {
  startSeconds: 0,
  endSeconds: 8,
  captions: [
    { id: 'a', startSeconds: 1, endSeconds: 4, text: WORDS.map(({ text }) => text).join(' '), words: WORDS },
  ],
};

const emphasisKeywords = [{ text: '중요한', color: 'yellow' }];
const BOX = { captionStyle: 'box', captionBackground: 'box' };
const LIGHT = { canvasBackground: 'ivory' };

const CAPTION_STYLES = {
  outline: { emphasisKeywords },
  'large-bottom': { captionStyle: 'large-bottom', emphasisKeywords },
  box: { ...BOX, emphasisKeywords },
  'square-card': { captionStyle: 'square-card', captionBackground: 'card', emphasisKeywords },
  bar: { captionBackground: 'bar', emphasisKeywords },
  'box strong': { ...BOX, backgroundStrength: 'strong', captionBoxColor: 'white', captionColor: 'ink' },
  'bold emphasis': { emphasisKeywords, emphasisBold: true },
  'box, bold emphasis': { ...BOX, emphasisKeywords, emphasisBold: true },
  highlighter: { emphasisKeywords: [{ text: '중요한 이야기', color: 'green', style: 'highlight' }] },
  'shadow and rings': {
    emphasisKeywords,
    captionShadow: { depth: 6, angle: 45, blur: 3, color: 'ink' },
    captionOutlines: [
      { width: 4, color: 'ink' },
      { width: 4, color: 'white' },
      { width: 3, color: 'orange' },
    ],
  },
  'line spacing': { captionLineSpacing: 24, emphasisKeywords },
  'box, line spacing': { ...BOX, captionLineSpacing: 12, emphasisKeywords },
  left: { captionAlign: 'left', emphasisKeywords },
  'right, top': { captionAlign: 'right', textPositionPreset: 'title-bottom-caption-top' },
  'two languages': {
    captionBilingual: 'above',
    translationsById: { a: { language: 'en', text: 'Something that matters' } },
  },
  'on a light canvas': { ...LIGHT, emphasisKeywords, layout: 'original-fit', captionAnimation: 'karaoke' },
  'bottom-info': { emphasisKeywords, layout: 'bottom-info' },
};

export function captionCases(animations) {
  const moving = animations.filter((name) => name !== 'none');
  return [
    ...Object.entries(CAPTION_STYLES),
    ...moving.map((name) => [`moving ${name}`, { captionAnimation: name, emphasisKeywords }]),
    ...moving.map((name) => [
      `moving ${name} in a box`,
      { ...BOX, captionAnimation: name, emphasisKeywords },
    ]),
  ].map(([name, options]) => ({ name, options }));
}

// ---- Titles -----------------------------------------------------------------------------------------------

/** Titles of up to three lines: a few letters, a usual text, and the longest that the fields accept. */
const TITLE_TEXTS = {
  short: ['아침 습관', '다섯 가지', '매일'],
  usual: ['평범한 하루가 특별해지는', '다섯 가지 아침 습관', '오늘부터 시작하세요'],
  long: [
    '아무도 말해 주지 않았던 직장인 재테크의 불편한 진실과 지금 당장 시작해야 하는 진짜 이유',
    '월급만으로는 절대로 부자가 될 수 없다는 말을 믿지 않았던 사람들의 마지막 이야기',
    '끝까지 보시면 무료로 드리는 정리 노트를 받는 방법까지 알려 드립니다',
  ],
};

const TITLE_KEYWORDS = [
  { text: '습관', color: 'orange' },
  { text: '재테크', color: 'cyan', applyTo: 'both' },
];

const TITLES = {
  plain: {},
  'three lines': { three: true },
  'one line': { one: true },
  'top bar': { options: { titleBackground: 'top-bar' } },
  box: { options: { titleBackground: 'box' }, title: { emphasisKeywords: TITLE_KEYWORDS } },
  'coloured box on line 2': {
    options: { titleBackground: 'box' },
    title: { boxColor: 'white', line1Color: 'ink', line2BoxColor: 'yellow', line2Color: 'ink' },
  },
  'outlines and glow': {
    title: {
      outline: { width: 6, color: 'ink' },
      outline2: { width: 6, color: 'white' },
      outline3: { width: 4, color: 'orange' },
      glow: { width: 12, color: 'yellow' },
    },
  },
  'soft shadow': { title: { shadow: { depth: 10, angle: 90, color: 'ink' }, shadowBlur: 8 } },
  hashtags: { title: { tagColor: 'cyan', emphasisKeywords: TITLE_KEYWORDS } },
  'filled width': { title: { fit: true }, three: true },
  'large, other fonts': {
    title: { size: 'xlarge', line1FontPreset: 'nanum-pen', line2FontPreset: 'black-han' },
  },
  'enlarged word': {
    title: {
      emphasisKeywords: [
        { text: '습관', color: 'orange', scale: 1.6 },
        { text: '진실과', color: 'orange', scale: 1.6 },
      ],
    },
  },
  'left corner': { title: { positionPreset: 'title-top-left-caption-bottom', align: 'left' } },
  middle: { title: { positionPreset: 'title-middle-caption-bottom' } },
  bottom: {
    options: { textPositionPreset: 'title-bottom-caption-top' },
    title: { positionPreset: 'title-bottom-caption-top' },
  },
  'on a light canvas': {
    layout: 'original-fit',
    options: LIGHT,
    title: { emphasisKeywords: TITLE_KEYWORDS, tagColor: 'yellow' },
  },
  'ink on a light canvas': {
    layout: 'original-fit',
    options: LIGHT,
    title: { line1Color: 'ink', line2Color: 'yellow' },
  },
  'square with hashtags': {
    layout: 'square-title',
    title: { tagColor: 'green', emphasisKeywords: TITLE_KEYWORDS },
  },
  'top gradient': { layout: 'top-gradient' },
  'bottom-info': { layout: 'bottom-info' },
};

export function titleCases() {
  return Object.entries(TITLES).flatMap(([name, { layout, options, title, one, three }]) =>
    Object.entries(TITLE_TEXTS).map(([length, [line1, line2, line3]]) => ({
      name: `${name}, ${length}`,
      layout,
      options,
      title: { mode: 'fixed', line1, ...(!one && { line2 }), ...(three && { line3 }), ...title },
    })),
  );
}
