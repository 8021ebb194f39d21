import { durationText } from '#shared/time-text.ts';

export const ROTATE_TEXTS = {
  side: '어느 쪽으로 돌릴까요?',
  upside: '어떻게 뒤집을까요?',
  choices: { cw: '오른쪽으로', flip: '위아래 돌리기', ccw: '왼쪽으로', mirror: '좌우 뒤집기' },
};

export const TITLE_QUESTION = '제목에 이 글자를 그대로 쓸까요?';

const edgeName = (edge: 'start' | 'end') => (edge === 'start' ? '앞' : '뒤');
const grown = (isUp: boolean) => (isUp ? '키웠어요' : '줄였어요');

/** Texts that tell the user what a step did. */
export const DONE_TEXTS = {
  trimmed: (edge: 'start' | 'end', seconds: number) => `${edgeName(edge)} ${durationText(seconds)} 잘랐어요`,
  kept: (edge: 'start' | 'end', seconds: number) => `${edgeName(edge)} ${durationText(seconds)}만 남겼어요`,
  stretch: (from: number, to: number, keeps: boolean) =>
    `${durationText(from)}부터 ${durationText(to)}까지${keeps ? '만 남겼어요' : ' 잘랐어요'}`,
  fillers: (count: number) => `군말 ${count}개를 뺐어요`,
  speed: (speed: number) => (speed === 1 ? '원래 속도로 돌렸어요' : `${speed}배속으로 바꿨어요`),
  size: {
    title: (isUp: boolean) => `제목을 ${grown(isUp)}`,
    caption: (isUp: boolean) => `자막을 ${grown(isUp)}`,
  },
  captionShown: { on: '자막을 켰어요', off: '자막을 껐어요' },
  titleShown: { on: '제목을 켰어요', off: '제목을 뺐어요' },
  captionMoved: {
    up: '자막을 올렸어요',
    down: '자막을 내렸어요',
    middle: '자막을 최대한 가운데로 옮겼어요',
  },
  captionSwapped: { up: '자막을 위로, 제목을 아래로 옮겼어요', down: '자막을 아래로, 제목을 위로 옮겼어요' },
  title: '제목을 바꿨어요',
  volume: (what: string, isUp: boolean, percent?: number) =>
    `${what} 소리를 ${percent === undefined ? '' : `${percent}%로 `}${grown(isUp)}`,
  level: (what: string, percent: number) => `${what} 소리를 ${percent}%로 맞췄어요`,
  soundShown: { on: '영상 소리를 켰어요', off: '영상 소리를 껐어요' },
  musicGone: '배경음을 뺐어요',
  effectsGone: '효과음을 모두 뺐어요',
  noise: '잡음을 줄여요. 만든 영상에서 들을 수 있어요',
  turned: {
    cw: '오른쪽으로 돌렸어요',
    ccw: '왼쪽으로 돌렸어요',
    flip: '위아래를 돌렸어요',
    mirror: '좌우를 뒤집었어요',
  },
};

export const SOUND_NAMES = { source: '영상', bgm: '배경음', sfx: '효과음' };

/** Texts that tell the user why a step did nothing. */
export const WHY_TEXTS = {
  tooLong: '그만큼 자르면 남는 게 없어요',
  shorter: '이미 그보다 길지 않아요',
  beyondEnd: (length: number) => `이 클립은 ${durationText(length)}까지예요`,
  noCuts: '컷이 없어요',
  locked: '컷이 잠겨 있어요. 타임라인에서 자물쇠를 풀어 주세요',
  noScript: '대본이 있어야 찾을 수 있어요',
  noFillers: '뺄 만한 군말이 없어요',
  already: '이미 그렇게 되어 있어요',
  most: '더 키울 수 없어요',
  least: '더 줄일 수 없어요',
  levels: (what: string, [least, most]: readonly number[]) =>
    `${what} 소리는 ${least}%에서 ${most}% 사이예요`,
  levelNow: (what: string, percent: number) => `${what} 소리는 지금 ${percent}%예요`,
  fastest: '더 빠르게 할 수 없어요',
  slowest: '더 느리게 할 수 없어요',
  noFurther: '자막을 그쪽으로 더 옮길 수 없어요',
  captionsOff: '자막이 꺼져 있어요. 먼저 켜 주세요',
  noCaptions: '자막으로 보여 줄 말이 없어요',
  noTitle: '제목이 없어요. 먼저 적어 주세요',
  titleTooLong: '제목이 너무 길어요',
  notInTitle: (text: string) => `제목에 “${text}” 글자가 없어요`,
  noMusic: '넣어 둔 배경음이 없어요',
  ownMusic: '영상 속 음악만 따로 바꿀 수는 없어요',
  noEffects: '넣어 둔 효과음이 없어요',
  unasked: '어느 쪽으로 돌릴지 함께 적어 주세요',
};

export const ADJUST_TEXTS = {
  fit: '꽉 차게',
  automatic: '자동',
  ownColor: '고른 색',
  colors: {
    white: '하양',
    yellow: '노랑',
    cyan: '하늘',
    green: '초록',
    orange: '주황',
    blue: '파랑',
    ink: '먹색',
    '#ff4b3e': '빨강',
    '#ff9ec4': '분홍',
    '#b79bff': '보라',
  } as Record<string, string>,
  cells: {
    'top-left': '왼쪽 위',
    'top-center': '위',
    'top-right': '오른쪽 위',
    'middle-left': '왼쪽',
    'middle-center': '가운데',
    'middle-right': '오른쪽',
    'bottom-left': '왼쪽 아래',
    'bottom-center': '아래',
    'bottom-right': '오른쪽 아래',
  } as Record<string, string>,
};
