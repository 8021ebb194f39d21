// The templates that ship with the application, one row each. Every look has its own layout, font and motion, so that
// clips made in a row can look different.
import type { HexColor, TitleBlock } from '../project-types.ts';
import type { Template, TemplateDesign } from './templates.ts';

interface BuiltInLook extends Pick<Template, 'tag' | 'brandSpots'> {
  id: string;
  name: string;
  design: TemplateDesign;
  title: Partial<TitleBlock>;
}

const canvas = (color: HexColor | 'white' | 'ivory' | 'navy') => ({ kind: 'color', color }) as const;

/**
 * Outline and shadow of captions in the colour of their background. They are seen only where the video fills the frame,
 * and keep the letters readable there.
 */
export const edge = (color: HexColor): TemplateDesign => ({
  captionOutlines: [{ color, width: 5 }],
  captionShadow: { color, depth: 3, blur: 0, angle: 45 },
});

/** Captions on a label in the colour of their background, for letters that are too thin for a picture behind them. */
export const label = (color: HexColor): TemplateDesign => ({
  captionStyle: 'box',
  captionBackground: 'box',
  captionBoxColor: color,
  backgroundStrength: 100,
});

/** On a dark background the film doesn't adjust colours, so a dark brand colour would be invisible there. */
function isBright(color: string): boolean {
  const channels = [1, 3, 5].map((at) => Number.parseInt(color.slice(at, at + 2), 16));
  return Math.max(...channels) >= 0x99;
}

export const BUILT_IN_LOOKS: readonly BuiltInLook[] = [
  // ── Clean ───────────────────────────────────────────────────────────────────────────────────────────────
  {
    id: 'clean',
    name: '깔끔하게',
    tag: 'clean',
    design: {
      layout: 'blur-background',
      captionAnimation: 'fade-in-group',
      fillCaptionGaps: true,
      captionScale: 1.05,
      captionOutlines: [{ color: 'ink', width: 6 }],
    },
    title: {
      fontPreset: 'pretendard-black',
      scale: 145,
      lineSpacing: 30,
      outline: { color: 'ink', width: 6 },
      positionPreset: 'title-top-caption-bottom',
    },
    brandSpots: [{ key: 'title.line2Color', accepts: isBright }],
  },
  {
    id: 'paper',
    name: '하얀 여백',
    tag: 'clean',
    design: {
      layout: 'original-fit',
      background: canvas('white'),
      captionFontPreset: 'gothic-a1',
      captionColor: 'ink',
      captionScale: 1.3,
      captionAlign: 'left',
      ...label('#f7f7f5'),
      captionAnimation: 'slide-up-group',
    },
    title: {
      fontPreset: 'gothic-a1',
      scale: 175,
      lineSpacing: 18,
      align: 'left',
      offsetX: -2,
      line1Color: 'ink',
      line2Color: '#d23c1e',
      outline: { color: '#f7f7f5', width: 12 },
      positionPreset: 'title-top-left-caption-bottom',
    },
    brandSpots: [{ key: 'title.line2Color' }],
  },
  {
    id: 'tags',
    name: '작은 이름표',
    tag: 'clean',
    design: {
      layout: 'top-gradient',
      captionStyle: 'box',
      captionBackground: 'box',
      captionBoxColor: 'white',
      backgroundStrength: 90,
      captionColor: 'ink',
      captionScale: 1.05,
      captionAlign: 'left',
      captionLineMode: 'one',
      captionAnimation: 'elevate-group',
    },
    title: {
      fontPreset: 'pretendard-bold',
      scale: 112,
      offsetY: 8,
      align: 'left',
      line2Color: 'white',
      background: 'box',
      boxColor: 'ink',
      positionPreset: 'title-top-left-caption-bottom',
    },
  },
  {
    id: 'below',
    name: '아래에 정리',
    tag: 'clean',
    design: {
      layout: 'bottom-info',
      background: canvas('#f3ede2'),
      captionColor: 'white',
      captionOffsetY: -52,
      captionOutlines: [{ color: 'ink', width: 5 }],
      captionScale: 1.15,
      captionAnimation: 'slide-up',
    },
    title: {
      fontPreset: 'do-hyeon',
      scale: 160,
      offsetY: -43,
      lineSpacing: 34,
      line1Color: 'ink',
      line2Color: '#2f6f5e',
      positionPreset: 'bottom-info',
    },
    brandSpots: [{ key: 'title.line2Color' }],
  },

  // ── Variety ─────────────────────────────────────────────────────────────────────────────────────────────
  {
    id: 'variety',
    name: '예능처럼',
    tag: 'variety',
    design: {
      layout: 'blur-background',
      captionFontPreset: 'pretendard-bold',
      captionScale: 1.1,
      captionAnimation: 'bounce',
      captionAnimationColor: 'yellow',
      captionOutlines: [{ color: '#000000', width: 5 }],
    },
    title: {
      fontPreset: 'black-han',
      scale: 130,
      lineSpacing: 21,
      line1Color: 'ink',
      line2Color: 'ink',
      background: 'box',
      boxColor: 'yellow',
      positionPreset: 'title-top-caption-bottom',
    },
    brandSpots: [{ key: 'title.boxColor', accepts: isBright }],
  },
  {
    id: 'pop',
    name: '통통 튀게',
    tag: 'variety',
    design: {
      layout: 'square-title',
      videoCard: { titleRoom: true },
      background: canvas('#ffd84d'),
      captionFontPreset: 'jua',
      captionColor: 'ink',
      captionScale: 1.05,
      captionLineMode: 'one',
      captionAnimation: 'pop',
      ...label('#ffd84d'),
    },
    title: {
      fontPreset: 'jua',
      scale: 116,
      offsetY: 1,
      lineSpacing: 2,
      line1Color: 'ink',
      line2Color: '#c8321c',
      positionPreset: 'title-top-caption-bottom',
    },
  },
  {
    id: 'words',
    name: '한마디씩 크게',
    tag: 'variety',
    design: {
      layout: 'top-gradient',
      captionFontPreset: 'pretendard-black',
      captionScale: 1.3,
      captionLineMode: 'one',
      captionOutlines: [{ color: 'ink', width: 7 }],
      captionAnimation: 'karaoke',
      captionAnimationColor: 'green',
      fillCaptionGaps: true,
    },
    title: {
      fontPreset: 'pretendard-black',
      scale: 140,
      offsetY: 8,
      lineSpacing: 28,
      outline: { color: 'ink', width: 6 },
      positionPreset: 'title-top-caption-bottom',
    },
    brandSpots: [{ key: 'captionAnimationColor', accepts: isBright }],
  },
  {
    id: 'comic',
    name: '만화처럼',
    tag: 'variety',
    design: {
      layout: 'blur-background',
      captionFontPreset: 'do-hyeon',
      captionScale: 1,
      captionLineMode: 'one',
      captionColor: 'ink',
      captionStyle: 'box',
      captionBackground: 'box',
      captionBoxColor: 'white',
      backgroundStrength: 100,
      captionAnimation: 'karaoke-bounce',
      captionAnimationColor: '#e0452f',
    },
    title: {
      fontPreset: 'do-hyeon',
      scale: 135,
      lineSpacing: 21,
      line1Color: 'ink',
      line2Color: '#d23c1e',
      background: 'box',
      boxColor: 'white',
      positionPreset: 'title-top-caption-bottom',
    },
  },

  // ── Information ─────────────────────────────────────────────────────────────────────────────────────────
  {
    id: 'notes',
    name: '노트 정리',
    tag: 'info',
    design: {
      layout: 'square-title',
      videoCard: { titleRoom: true },
      background: canvas('ivory'),
      captionFontPreset: 'nanum-myeongjo',
      captionColor: 'ink',
      captionLineMode: 'one',
      captionScale: 1,
      ...label('#efe9dd'),
      captionAnimation: 'fade-in-group',
    },
    title: {
      fontPreset: 'nanum-myeongjo',
      scale: 112,
      offsetY: 1,
      lineSpacing: 2,
      line1Color: 'ink',
      line2Color: '#a84e28',
      positionPreset: 'title-top-caption-bottom',
    },
    brandSpots: [{ key: 'title.line2Color' }],
  },
  {
    id: 'headline',
    name: '큰 제목',
    tag: 'info',
    design: {
      layout: 'original-fit',
      captionFontPreset: 'black-han',
      captionLineMode: 'one',
      captionOutlines: [{ color: '#000000', width: 7 }],
      captionAnimation: 'karaoke',
      captionAnimationColor: 'yellow',
    },
    title: {
      fontPreset: 'black-han',
      scale: 170,
      lineSpacing: 30,
      outline: { color: '#000000', width: 6 },
      positionPreset: 'title-top-caption-bottom',
    },
    brandSpots: [{ key: 'title.line2Color', accepts: isBright }],
  },
  {
    id: 'news',
    name: '속보처럼',
    tag: 'info',
    design: {
      layout: 'original-fit',
      background: canvas('navy'),
      captionFontPreset: 'pretendard-bold',
      captionScale: 1.05,
      captionAlign: 'left',
      ...edge('#0f1b2d'),
      captionAnimation: 'fade-in-group',
    },
    title: {
      fontPreset: 'pretendard-bold',
      scale: 142,
      line1Size: 'xlarge',
      lineSpacing: 24,
      align: 'left',
      offsetX: -2,
      line2Color: 'white',
      background: 'box',
      boxOn: 'line1',
      boxColor: '#d7263d',
      outline: { color: '#0f1b2d', width: 9 },
      positionPreset: 'title-top-left-caption-bottom',
    },
  },
  {
    id: 'chalk',
    name: '칠판 수업',
    tag: 'info',
    design: {
      layout: 'original-fit',
      background: canvas('#20402f'),
      captionFontPreset: 'nanum-pen',
      ...label('#20402f'),
      captionScale: 1.45,
      captionBold: true,
      captionAnimation: 'typing',
    },
    title: {
      fontPreset: 'nanum-pen',
      scale: 190,
      bold: true,
      outline: { color: '#20402f', width: 12 },
      line2Color: '#ffe27a',
      positionPreset: 'title-top-caption-bottom',
    },
  },

  // ── Mood ────────────────────────────────────────────────────────────────────────────────────────────────
  {
    id: 'film',
    name: '영화 한 장면',
    tag: 'mood',
    design: {
      layout: 'original-fit',
      captionFontPreset: 'nanum-myeongjo',
      captionColor: '#f4ead6',
      captionScale: 1.08,
      ...label('#000000'),
      captionAnimation: 'elevate-group',
    },
    title: {
      fontPreset: 'nanum-myeongjo',
      scale: 150,
      letterSpacing: 4,
      lineSpacing: 35,
      background: 'box',
      outline: { color: '#000000', width: 6 },
      line1Color: '#f4ead6',
      line2Color: '#e0b873',
      positionPreset: 'title-top-caption-video',
    },
  },
  {
    id: 'letter',
    name: '손편지',
    tag: 'mood',
    design: {
      layout: 'original-fit',
      background: canvas('#f7dfe0'),
      captionFontPreset: 'nanum-pen',
      captionColor: '#5b3a46',
      ...label('#f7dfe0'),
      captionScale: 1.45,
      captionBold: true,
      captionAnimation: 'fade-in-group',
    },
    title: {
      fontPreset: 'nanum-pen',
      scale: 190,
      bold: true,
      outline: { color: '#f7dfe0', width: 12 },
      line1Color: '#5b3a46',
      line2Color: '#b23a5c',
      positionPreset: 'title-top-caption-bottom',
    },
  },
  {
    id: 'neon',
    name: '네온 밤',
    tag: 'mood',
    design: {
      layout: 'original-fit',
      background: canvas('#150f2b'),
      captionFontPreset: 'do-hyeon',
      captionScale: 1.05,
      ...edge('#150f2b'),
      captionAnimation: 'neon',
      captionAnimationColor: 'cyan',
    },
    title: {
      fontPreset: 'do-hyeon',
      scale: 140,
      lineSpacing: 26,
      line2Color: 'white',
      glow: { color: '#8a2468', width: 6 },
      positionPreset: 'title-top-caption-bottom',
    },
    brandSpots: [{ key: 'captionAnimationColor', accepts: isBright }],
  },
  {
    id: 'verse',
    name: '차분한 한마디',
    tag: 'mood',
    design: {
      layout: 'original-fit',
      background: canvas('#1f3437'),
      captionFontPreset: 'nanum-myeongjo',
      captionScale: 1.15,
      captionColor: '#f7f1e3',
      ...label('#1f3437'),
      captionAnimation: 'stretch-group',
    },
    title: {
      fontPreset: 'nanum-myeongjo',
      scale: 150,
      lineSpacing: 35,
      background: 'box',
      outline: { color: '#1f3437', width: 6 },
      line1Color: '#f7f1e3',
      line2Color: '#f2d9a6',
      positionPreset: 'title-top-caption-bottom',
    },
  },
];
