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
    },
    title: { fontPreset: 'pretendard-black', size: 'large', positionPreset: 'title-top-caption-bottom' },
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
      captionScale: 1.1,
      captionAlign: 'left',
      captionAnimation: 'slide-up-group',
    },
    title: {
      fontPreset: 'gothic-a1',
      scale: 135,
      lineSpacing: 18,
      align: 'left',
      line1Color: 'ink',
      line2Color: '#d23c1e',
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
      captionScale: 0.85,
      captionAlign: 'left',
      captionAnimation: 'elevate-group',
    },
    title: {
      fontPreset: 'pretendard-bold',
      scale: 84,
      align: 'left',
      line2Color: 'white',
      background: 'box',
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
      captionFontPreset: 'do-hyeon',
      captionColor: 'ink',
      captionScale: 1.15,
      captionAnimation: 'slide-up',
    },
    title: {
      fontPreset: 'do-hyeon',
      scale: 130,
      lineSpacing: 14,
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
      layout: 'top-gradient',
      captionFontPreset: 'black-han',
      captionScale: 1.15,
      captionColor: 'yellow',
      captionAnimation: 'bounce',
      captionAnimationColor: 'white',
      captionOutlines: [{ color: 'ink', width: 8 }],
    },
    title: {
      fontPreset: 'black-han',
      size: 'large',
      line1Color: 'ink',
      line2Color: 'white',
      outline: { color: 'ink', width: 8 },
      background: 'box',
      boxOn: 'line1',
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
      background: canvas('#ffd84d'),
      captionFontPreset: 'jua',
      captionColor: 'ink',
      captionScale: 1.25,
      captionAnimation: 'pop',
    },
    title: {
      fontPreset: 'jua',
      scale: 125,
      lineSpacing: 8,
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
      captionScale: 1.7,
      captionOffsetY: -24,
      captionLineMode: 'one',
      maxLineChars: 8,
      captionAnimation: 'karaoke',
      captionAnimationColor: 'green',
      fillCaptionGaps: true,
    },
    title: { fontPreset: 'pretendard-black', scale: 80, positionPreset: 'title-top-caption-bottom' },
    brandSpots: [{ key: 'captionAnimationColor', accepts: isBright }],
  },
  {
    id: 'comic',
    name: '만화처럼',
    tag: 'variety',
    design: {
      layout: 'blur-background',
      captionFontPreset: 'do-hyeon',
      captionScale: 1.2,
      captionOutlines: [
        { color: 'ink', width: 7 },
        { color: 'white', width: 6 },
      ],
      captionAnimation: 'karaoke-bounce',
      captionAnimationColor: 'yellow',
    },
    title: {
      fontPreset: 'do-hyeon',
      scale: 135,
      lineSpacing: 22,
      outline: { color: 'ink', width: 7 },
      outline2: { color: 'white', width: 7 },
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
      background: canvas('ivory'),
      captionFontPreset: 'gothic-a1',
      captionColor: 'ink',
      captionScale: 1.1,
      captionAnimation: 'highlight-stream',
      captionAnimationColor: 'yellow',
    },
    title: {
      fontPreset: 'nanum-myeongjo',
      scale: 120,
      lineSpacing: 10,
      align: 'left',
      line1Color: 'ink',
      line2Color: '#b4552d',
      positionPreset: 'title-top-caption-bottom',
    },
    brandSpots: [{ key: 'title.line2Color' }],
  },
  {
    id: 'headline',
    name: '큰 제목',
    tag: 'info',
    design: {
      layout: 'square-title',
      captionScale: 1.1,
      captionAnimation: 'box',
      captionAnimationColor: '#e0452f',
    },
    title: { fontPreset: 'black-han', fit: true, positionPreset: 'title-top-caption-bottom' },
    brandSpots: [{ key: 'title.line2Color', accepts: isBright }],
  },
  {
    id: 'news',
    name: '속보처럼',
    tag: 'info',
    design: {
      layout: 'bottom-info',
      background: canvas('navy'),
      captionFontPreset: 'gothic-a1',
      captionAnimation: 'box-line',
      captionAnimationColor: 'yellow',
    },
    title: {
      fontPreset: 'gothic-a1',
      scale: 120,
      lineSpacing: 14,
      line2Color: 'ink',
      background: 'box',
      boxColor: '#d7263d',
      line2BoxColor: 'white',
      positionPreset: 'bottom-info',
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
      captionScale: 1.5,
      captionOffsetY: 7,
      captionAnimation: 'typing',
    },
    title: {
      fontPreset: 'nanum-pen',
      scale: 170,
      lineSpacing: 26,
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
      captionAnimation: 'elevate',
    },
    title: {
      fontPreset: 'gowun-batang',
      scale: 120,
      letterSpacing: 12,
      line1Color: '#f4ead6',
      line2Color: '#f4ead6',
      outline: { color: 'ink', width: 5 },
      positionPreset: 'title-top-caption-video',
    },
  },
  {
    id: 'letter',
    name: '손편지',
    tag: 'mood',
    design: {
      layout: 'square-title',
      background: canvas('#f7dfe0'),
      captionFontPreset: 'nanum-pen',
      captionColor: '#5b3a46',
      captionScale: 1.5,
      captionOffsetY: 30,
      captionLineMode: 'one',
      captionAnimation: 'fade-in',
    },
    title: {
      fontPreset: 'nanum-pen',
      scale: 125,
      lineSpacing: 0,
      offsetY: -3,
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
      captionScale: 1.25,
      captionAnimation: 'neon',
      captionAnimationColor: 'cyan',
    },
    title: {
      fontPreset: 'do-hyeon',
      scale: 135,
      lineSpacing: 30,
      line2Color: 'white',
      glow: { color: '#ff3fa4', width: 14 },
      positionPreset: 'title-top-caption-bottom',
    },
    brandSpots: [{ key: 'captionAnimationColor', accepts: isBright }],
  },
  {
    id: 'verse',
    name: '차분한 한마디',
    tag: 'mood',
    design: {
      layout: 'blur-background',
      captionFontPreset: 'nanum-myeongjo',
      captionScale: 1.25,
      captionAnimation: 'stretch-group',
    },
    title: {
      fontPreset: 'nanum-myeongjo',
      scale: 120,
      lineSpacing: 8,
      line2Color: '#f2d9a6',
      positionPreset: 'title-bottom-caption-top',
    },
  },
];
