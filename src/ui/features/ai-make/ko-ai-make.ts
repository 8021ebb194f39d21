import type { VideoLook } from '#shared/ai-kinds.ts';
import type { COMMENT_TONES } from '#shared/copy-types.ts';
import { LIMITS_USED, neverCame, orderAnew, stillComing } from '#shared/ko-earlier.ts';
import type { MakeKind } from './ai-request.ts';

export const KINDS: Record<MakeKind, { name: string; example: string }> = {
  image: { name: '그림', example: '노을 지는 바닷가, 따뜻한 수채화' },
  video: { name: '영상', example: '비 오는 밤거리를 천천히 지나가는 카메라' },
  music: { name: '배경음', example: '밝고 경쾌한 어쿠스틱 기타' },
  sfx: { name: '효과음', example: '유리문이 열리며 울리는 작은 종' },
  comments: { name: '댓글', example: '어떤 영상인지 적어 주세요' },
};

export const OPTION_NAMES: Record<string, string> = {
  basic: '기본',
  pro: '고급',
  ultra: '최고급',
  sticker: '스티커',
  '5s': '5초',
  '10s': '10초',
  '30s': '30초',
  '60s': '1분',
  custom: '직접 정하기',
};

export const ASPECT_NAMES = { '9:16': '세로', '1:1': '정사각', '16:9': '가로' };
export const LOOK_NAMES: Record<VideoLook, string> = { quick: '빠르게', natural: '자연스럽게' };

export const TONE_NAMES: Record<(typeof COMMENT_TONES)[number], string> = {
  empathy: '공감',
  funny: '웃음',
  surprise: '놀람',
  question: '질문',
  praise: '칭찬',
  rebut: '반박',
  info: '정보',
  pun: '말장난',
  cheer: '응원',
  short: '짧게',
};

export const AI_TEXTS = {
  screen: '재료 만들기',
  screenHint: '만든 것은 보관함에 들어가서 어느 클립에서나 쓸 수 있어요.',
  kind: '만들 것',
  prompt: '무엇을 만들까요',
  grade: '종류',
  length: '길이',
  seconds: '초',
  aspect: '비율',
  look: '움직임',
  vocals: '노래 넣기',
  tone: '분위기',
  make: (kind: MakeKind) => `AI ${KINDS[kind].name} 만들기`,
  needsPrompt: '무엇을 만들지 적어 주세요',
  suggested: (text: string) => `비워 두면 이 말로 만들어요: ${text}`,
  labelled: 'AI로 만든 것이 들어간 영상에는 그 사실이 파일 정보에 적혀요.',
  loading: '만들 수 있는 것을 알아보고 있어요',
  off: '지금은 AI로 만들 수 없어요',
  offNext: '인터넷 연결을 확인하고 다시 해 주세요',
  retry: '다시 하기',

  making: '만들고 있어요',
  busy: 'AI가 다른 것을 만들고 있어요. 끝나면 다시 해 주세요',
  queued: '차례를 기다리고 있어요',
  takesLong: '몇 분 걸려요. 다른 일을 해도 돼요',
  stopWaiting: '나중에 받기',
  coming: (count: number) => stillComing(`${count}개`),
  made: '다 만들어서 보관함에 넣었어요',
  keyFailed: '배경을 지우지 못해서 그림 그대로 보관함에 넣었어요',

  results: '만든 것',
  noResults: '아직 만든 것이 없어요',
  earlierResults: '전에 만든 것은 보관함에 있어요',
  earlier: (name: string) => `전에 맡긴 ${name}`,
  insert: '클립에 넣기',
  asMusic: '배경음으로 쓰기',
  inserted: '클립에 넣었어요',
  madeFor: (subject: string) => `‘${subject}’ 그림을 AI로 만들어 넣었어요`,
  comments: '만든 댓글',
  used: '넣음',
  put: '넣기',
  replace: '고른 카드에 넣기',
  putAll: (count: number) => `${count}개 모두 넣기`,
  insertedAll: (count: number, timed: number, dropped: number) =>
    `댓글 ${count}개를 넣었어요${timed > 0 ? ` (${timed}개는 말에 맞춤)` : ''}${dropped > 0 ? ` · ${dropped}개는 자리가 없어 뺐어요` : ''}`,
  nameless: '@시청자',

  share: '만든 그림과 영상의 공유 허용',
  shareNote: '얼굴이 없고 내 사진을 쓰지 않은 것만 해당해요. 끄면 전에 만든 것도 공유하지 않아요.',
  shareFailed: '선택을 저장하지 못했어요. 다시 해 주세요',
} as const;

const COMING = stillComing('것');

/** Messages for AI failures. Other reasons use the general messages. */
export const AI_FAILURES: Readonly<Record<string, string | undefined>> = {
  blocked: '이 내용으로는 만들 수 없어요. 다른 말로 적어 주세요',
  invalid: '적은 내용으로는 만들 수 없어요. 조금 고쳐서 다시 해 주세요',
  busy: '요청이 많아요. 잠시 뒤에 다시 해 주세요',
  ...LIMITS_USED,
  full: '지금은 더 만들 수 없어요. 나중에 다시 해 주세요',
  consent: 'AI 기능 이용에 동의하면 쓸 수 있어요',
  late: COMING,
  canceled: COMING,
  unavailable: '서버가 답하지 않아요. 인터넷 연결을 확인하고 다시 해 주세요',
  upstream: 'AI가 만들지 못했어요. 잠시 뒤에 다시 해 주세요',
  gone: neverCame('것'),
  notfound: orderAnew('서버에서 결과를 받지 못했어요'),
  host: '믿을 수 없는 곳에서 온 파일이라 받지 않았어요',
  'too-large': '만든 파일이 너무 커서 받지 못했어요',
  unusable: '만든 파일이 망가져 있어요. 다시 만들어 주세요',
  'add-failed': '보관함에 넣지 못했어요. 디스크에 자리가 있는지 확인해 주세요',
  failed: '만든 것을 받아 오지 못했어요. 다시 해 주세요',
};
