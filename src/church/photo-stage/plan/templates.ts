/**
 * Lists the looks that a user can choose from. Recipes refer to a template by its id and to a palette by its index, so
 * neither may change. In vertical films there is more space above the photo window than below. A name plate uses the
 * upper space, and captions the lower.
 */
import { FULL_BOARD } from '../kit/board.ts';
import type { ThemeTokens } from './stage-plan.ts';

export interface PhotoTemplate {
  id: string;
  label: string;
  hint: string;
  theme: ThemeTokens;
}

export const PHOTO_TEMPLATES: readonly PhotoTemplate[] = [
  {
    id: 'scrapbook',
    label: '추억 스크랩북',
    hint: '종이에 사진을 붙인 듯 따뜻해요',
    theme: {
      palettes: [
        {
          label: '크림',
          paper: '#F1E9DA',
          ink: '#1F2924',
          accent: '#A8502F',
          deep: '#5B4630',
          photo: 'warm',
        },
        {
          label: '풀빛',
          paper: '#E3E8D8',
          ink: '#22301F',
          accent: '#4A6B3C',
          deep: '#33452C',
          photo: 'none',
        },
      ],
      fonts: {
        big: 'NanumMyeongjoExtraBold',
        small: 'Gowun Batang',
        num: 'Pretendard',
        verse: 'Gowun Batang',
      },
      sizes: { big: 124, mid: 56, small: 44, micro: 30 },
      anchors: { '9:16': { title: 0.44 } },
      decor: {
        grain: 'paper-cream',
        frame: 'thin-white',
        light: 'none',
        vignette: 0.08,
        ornaments: { tapes: ['cream', 'sage', 'kraft'], leaf: true, sparkle: true, ribbon: true, leak: true },
        tilt: true,
      },
      feel: 'lively',
      frameRect: {
        '9:16': { x: 0.08, y: 0.225, w: 0.84, h: 0.555 },
        '16:9': { x: 0.195, y: 0.15, w: 0.61, h: 0.68 },
      },
      zoom: 1.08,
      transitions: { flow: 'dissolve', chapter: 'card-rise', evening: 'soft-zoom' },
    },
  },
  {
    id: 'memorial',
    label: '추모',
    hint: '촛불과 함께 조용히 기억해요',
    theme: {
      palettes: [
        {
          label: '먹빛',
          paper: '#1E1C1A',
          ink: '#F0E8D8',
          accent: '#CDAE72',
          deep: '#0F0E0D',
          photo: 'sepia',
        },
        {
          label: '밤빛',
          paper: '#171D2A',
          ink: '#E9ECF2',
          accent: '#B4C2DC',
          deep: '#0B0E15',
          photo: 'none',
        },
      ],
      fonts: { big: 'Gowun Batang', small: 'Gowun Batang' },
      sizes: { big: 112, mid: 56, small: 42, micro: 32 },
      // Heights at which the text stays above the candles.
      anchors: { '9:16': { title: 0.39, card: 0.4 }, '16:9': { title: 0.38, card: 0.39 } },
      decor: { grain: 'paper-dark', frame: 'ivory', light: 'candle', vignette: 0.22 },
      feel: 'calm',
      frameRect: {
        '9:16': { x: 0.11, y: 0.235, w: 0.78, h: 0.54 },
        '16:9': { x: 0.215, y: 0.15, w: 0.57, h: 0.67 },
      },
      zoom: 1.06,
      transitions: { flow: 'dissolve', chapter: 'card-rise' },
    },
  },
  {
    id: 'retreat',
    label: '수련회',
    hint: '화면 가득, 박자에 맞춰 넘어가요',
    theme: {
      palettes: [
        {
          label: '한여름',
          paper: '#14335C',
          ink: '#FFFFFF',
          accent: '#FFD54A',
          deep: '#0A1B33',
          photo: 'none',
        },
        {
          label: '흑백',
          paper: '#19191B',
          ink: '#FFFFFF',
          accent: '#FF7A59',
          deep: '#000000',
          photo: 'mono',
        },
      ],
      fonts: { big: 'Pretendard Black', small: 'Pretendard', verse: 'Pretendard' },
      sizes: { big: 136, mid: 60, small: 44, micro: 30 },
      decor: { grain: null, frame: 'none', light: 'none', vignette: 0 },
      feel: 'snappy',
      frameRect: { '9:16': FULL_BOARD, '16:9': FULL_BOARD },
      punch: 1.04,
      zoom: 1.06,
      transitions: { flow: 'beat-cut', chapter: 'card-rise' },
    },
  },
  {
    id: 'feast',
    label: '절기와 잔치',
    hint: '반짝이는 불빛으로 기쁜 날을 담아요',
    theme: {
      palettes: [
        {
          label: '포도주',
          paper: '#4A1420',
          ink: '#FBF1DC',
          accent: '#E8C473',
          deep: '#280A11',
          photo: 'warm',
        },
        {
          label: '전나무',
          paper: '#12342A',
          ink: '#FBF4E2',
          accent: '#E8C473',
          deep: '#081B15',
          photo: 'warm',
        },
      ],
      fonts: { big: 'NanumMyeongjoExtraBold', small: 'Gothic A1', verse: 'Gowun Batang' },
      sizes: { big: 124, mid: 56, small: 42, micro: 30 },
      decor: {
        grain: 'paper-dark',
        frame: 'thin-white',
        light: 'bokeh',
        vignette: 0.16,
        ornaments: { corners: true, sparkle: true, ribbon: true },
      },
      feel: 'lively',
      frameRect: {
        '9:16': { x: 0.08, y: 0.225, w: 0.84, h: 0.555 },
        '16:9': { x: 0.18, y: 0.15, w: 0.64, h: 0.68 },
      },
      zoom: 1.08,
      transitions: { flow: 'light-pass', chapter: 'card-rise', evening: 'soft-zoom' },
    },
  },
];

/** Returns the first template for an id that this version doesn't know. */
export const templateOf = (id: string) =>
  PHOTO_TEMPLATES.find((each) => each.id === id) ?? PHOTO_TEMPLATES[0]!;
