import { orderAnew, tooLate } from '#shared/ko-earlier.ts';
import { GIF_MAX_SECONDS, type Tool } from '#shared/video-tools.ts';

export const TOOL_TEXTS = {
  title: '도구',
  hint: '영상 하나를 이 컴퓨터에서 바로 손봐요. 원본은 그대로 남아요.',
  drop: '여기에 영상을 끌어다 놓으세요',
  kinds: 'MP4 · MOV · M4V · WEBM · MKV · AVI',
  pick: '영상 고르기',
  another: '다른 영상',
  tools: '도구 고르기',
  silent: '소리 없음',
  soundOnly: '소리만 있음',
  stop: '멈추기',
  running: '만들고 있어요',
  waitForRun: '하던 일이 끝나면 할 수 있어요',
  done: '다 만들었어요',
  reveal: '폴더에서 보기',
  start: '시작',
  end: '끝',
  kept: '남길 곳',
  lookingForFaces: '얼굴을 찾는 중',
  keeps: (length: string) => `${length} 남아요`,
} as const;

export const TOOL_WORDS: Record<Tool, { name: string; about: string; option: string; run: string }> = {
  compress: {
    name: '용량 줄이기',
    about: '보내고 올리기 좋은 크기로 줄여요.',
    option: '크기',
    run: '줄여서 저장',
  },
  convert: { name: '형식 바꾸기', about: '다른 형식의 파일로 바꿔요.', option: '형식', run: '바꿔서 저장' },
  trim: { name: '구간 자르기', about: '고른 구간만 남겨요.', option: '구간', run: '잘라서 저장' },
  crop: {
    name: '비율 맞추기',
    about: '얼굴이 나오는 쪽을 남기고 가장자리를 잘라요.',
    option: '비율',
    run: '맞춰서 저장',
  },
  audio: { name: '소리 꺼내기', about: '소리만 따로 저장해요.', option: '형식', run: '소리 저장' },
};

export const CHOICE_WORDS: Record<string, { label: string; note: string }> = {
  small: { label: '더 작게', note: '긴 쪽을 1280픽셀까지 줄여요. 메신저로 보내기 좋아요.' },
  medium: { label: '보통', note: '긴 쪽을 1920픽셀까지 줄여요. 화질이 거의 그대로예요.' },
  mp4: { label: 'MP4', note: '어디서나 열려요.' },
  mov: { label: 'MOV', note: '편집 프로그램에 넣기 좋아요.' },
  gif: { label: 'GIF', note: `처음 ${GIF_MAX_SECONDS}초까지, 소리 없이 움직이는 그림이 돼요.` },
  '9:16': { label: '9:16', note: '쇼츠에 맞는 세로 화면이에요.' },
  '1:1': { label: '1:1', note: '정사각 화면이에요.' },
  '4:5': { label: '4:5', note: '피드에 맞는 세로 화면이에요.' },
  '16:9': { label: '16:9', note: '가로 화면이에요.' },
  mp3: { label: 'MP3', note: '어디서나 열려요.' },
  m4a: { label: 'M4A', note: '휴대폰에서 듣기 좋아요.' },
  wav: { label: 'WAV', note: '파일은 크지만 음질이 그대로예요.' },
};

/** Messages that differ from the general ones. Other reasons use the general messages. */
export const TOOL_FAILURES: Readonly<Record<string, string | undefined>> = {
  unsupported: `${TOOL_TEXTS.kinds} 영상만 쓸 수 있어요`,
  'no-input': '영상을 다시 골라 주세요',
  'no-video': '화면이 없는 파일이에요',
  'same-file': '원본 위에는 저장할 수 없어요. 다른 이름을 적어 주세요',
  'not-smaller': '이미 작은 영상이라 더 줄지 않아요. 원본을 그대로 쓰세요',
  cancelled: '멈췄어요. 파일은 그대로예요',
};

export const BOARD_TEXTS = {
  name: '썸네일',
  moment: '장면',
  line1: '첫째 줄',
  line2: '둘째 줄',
  colour: '둘째 줄 색',
  ownColour: '원래 색',
  empty: '제목을 적고 미리보기를 눌러 주세요',
  making: '만들고 있어요',
  preview: '미리보기',
  changed: '바꾼 내용은 미리보기를 다시 누르면 보여요',
  save: 'PNG로 저장',
  needPicture: '먼저 그림을 만들어 주세요',
  saved: (name: string) => `저장했어요 · ${name}`,
  needText: '제목을 한 줄 이상 적어 주세요',
  tooLong: (max: number) => `AI로 만들려면 한 줄을 ${max}자까지 줄여 주세요`,

  ai: 'AI 썸네일',
  aiNote: '고른 장면과 제목을 서버로 보내서 만들어요.',
  aiOff: '지금은 AI로 만들 수 없어요',
  modes: { set: '3장 만들기', one: '한 장 더', fix: '다시 그리기', edit: '고치기' },
  fixWhy: '다시 그릴 까닭',
  reasons: { letters: '글자가 틀렸어요', face: '얼굴이 어색해요', clear: '잘 안 읽혀요' },
  needSetPicture: '3장 가운데 하나를 골라 주세요',
  needAiPicture: 'AI 그림을 하나 골라 주세요',
  shot: (number: number) => `AI 그림 ${number}`,
  earlierShot: (number: number) => `이전 그림 ${number}`,
  edited: { prev: '고치기 전', now: '고친 그림' },
  words: '말로 고치기',
  wordsExample: '말로 고치기: 배경을 더 밝게',
  needWords: '어떻게 고칠지 적어 주세요',
  blockedWords: '그 말로는 고칠 수 없어요. 색이나 배경, 글자 모양을 적어 주세요',
  missed: (count: number) => `${count}장은 만들지 못했어요`,
  held: '맡기고 아직 받지 않은 그림이 있어요',
  receive: (what: string) => `${what} 받기`,
  heldNames: { set: '3장', one: '한 장', fix: '다시 그린 것', edit: '고친 것' },
} as const;

export const BOARD_FAILURES = {
  expired: '그림이 오래돼서 다시 만들어야 해요',
  gone: orderAnew('맡긴 것이 더는 없어요'),
  lost: tooLate('맡긴 그림'),
  retry: '이 3장은 이제 다시 그릴 수 없어요. 한 장 더 만들거나 말로 고쳐 주세요',
};
