import { backTo, cameBehind, neverCame, stillComing } from '#shared/ko-earlier.ts';
import { particleAfter } from '#shared/particles.ts';
import {
  MAX_STITCH_INPUTS,
  MAX_STITCH_SECONDS,
  MAX_TTS_TEXT,
  type PremiumVoice,
  type TTS_STYLE_KEYS,
  type TtsVoice,
} from '#shared/speech.ts';

export const NARRATION_TEXTS = {
  title: '나레이션',
  text: '읽을 글',
  example: '영상 위에 얹을 말을 적어 주세요',
  hook: 'AI로 첫 문장 쓰기',
  translate: (language: string) => `자막을 ${language}로 가져오기`,
  speak: '처음부터 이어 읽기',
  speakLines: '클립에 나눠 읽기',
  speakHelp: '글 전체를 한 번에 읽어서 클립의 처음에 놓아요',
  speakLinesHelp: '문장을 하나씩 읽어서 클립 전체에 고르게 놓아요. 나중에 고치면 고친 문장만 새로 읽어요',
  rereads: '처음부터 이어 읽기는 읽어 둔 문장까지 글 전체를 새로 읽어서, AI 사용도 그만큼 늘어요',
  otherLanguage: (language: string) =>
    `목소리의 언어가 ${language}예요. 한국어 글이면 아래 언어를 한국어로 바꿔 주세요`,
  busy: '하던 일이 끝나면 할 수 있어요',
  noText: '읽을 글을 먼저 적어 주세요',
  noVoice: '목소리를 먼저 골라 주세요',
  noServer: '나레이션은 AI 서버가 읽어요. 이 버전에는 연결된 서버가 없어서 만들 수 없어요',
  oneSentence: '문장이 둘 이상일 때 쓸 수 있어요',
  longText: `한 번에 ${MAX_TTS_TEXT}자까지 읽을 수 있어요`,
  longSentence: `한 문장은 ${MAX_TTS_TEXT}자까지 읽을 수 있어요`,
  manySentences: `나눠 읽기는 ${MAX_STITCH_INPUTS}문장까지 돼요. 글을 줄여 주세요`,
  longClip: `${MAX_STITCH_SECONDS / 60}분이 넘는 클립은 나눠 읽을 수 없어요`,
  progress: (number: number, total: number) => `${total}문장 중 ${number}번째를 읽고 있어요`,
  stop: '그만 읽기',
  stopped: '읽기를 멈췄어요. 나레이션은 그대로예요',
  done: '나레이션을 넣었어요',
  partial: (good: number, total: number) =>
    `${total}문장 중 ${good}문장만 읽었어요. 빠진 문장은 다시 읽어 주세요`,
  failed: '읽지 못했어요. 인터넷 연결과 디스크 공간을 확인하고 다시 해 주세요',
  styleFallback: '말투는 빼고 읽었어요',
  premiumFallback: '고른 목소리를 쓸 수 없어서 기본 목소리로 읽었어요',
  joinFailed: '문장을 이어 붙이지 못했어요. 디스크 공간을 확인하고 다시 해 주세요',
  changed: '그사이 나레이션이 바뀌어서 넣지 않았어요',
  clipGone: '그사이 클립을 지워서 넣지 않았어요. 클립을 되돌리고 다시 누르면 이어서 해요',
  gone: '나레이션 소리가 지워졌어요. 다시 만들어 주세요',
  speakAgain: '같은 글로 다시 만들기',
  cutOff: (length: string) => `클립보다 길어서 끝의 ${length}${particleAfter(length, '가')} 잘려요`,
  start: '시작',
  volume: '크기',
  remove: '나레이션 빼기',
  earlierVoice: backTo('목소리'),
  earlierGone: '전에 넣은 목소리는 소리 파일이 지워져서 되돌리지 못했어요',
  earlierCuts: '전에 만든 목소리는 지금과 컷이 달라서 넣지 않았어요',
  sourceOff: '나레이션을 뺐어요. 영상 소리는 꺼져 있어요',
  sourceStillOff: '나레이션을 넣었어요. 영상 소리는 꺼져 있어요',
  sourceOn: '영상 소리 켜기',
  whole: 'AI 목소리',
  line: (number: number) => `${number}번째 문장`,
  lineSpeed: (number: number) => `${number}번째 문장 빠르기`,
  redo: (number: number) => `${number}번째 문장을 지금 고른 목소리로 다시 읽기`,
  unread: '읽지 못했어요',
  retry: '다시 읽기',
  noCaptions: '자막이 있어야 쓸 수 있어요',
  earlier: backTo('글'),
  translated: (language: string) => `자막을 ${language}로 옮겨 적었어요`,
};

export const VOICE_TEXTS = {
  title: '목소리',
  language: '언어',
  premium: '프리미엄 목소리',
  speed: '빠르기',
  style: '말투',
  styleText: '말투 직접 적기',
  styleExample: '예: 친구에게 속삭이듯',
  all: (count: number) => `목소리 ${count}개 모두 보기`,
  fewer: '접기',
  loading: '목소리를 불러오고 있어요',
  noList: '목소리 목록을 받지 못했어요',
  reload: '다시 불러오기',
  sampleFailed: '미리 듣기를 받지 못했어요. 다시 눌러 주세요',
};

export const BASE_VOICE_NAMES = { w1: '여성 1', w2: '여성 2', m1: '남성 1', m2: '남성 2' };
export const GENDER_NAMES: Record<string, string> = { female: '여성', male: '남성' };
export const TIER_NAMES: Record<TtsVoice['tier'], string> = {
  hd: '고음질',
  premium: '고급',
  standard: '기본',
};
export const SPEED_NAMES: Record<string, string> = { 0.9: '느리게', 1: '보통', 1.1: '빠르게' };

export const FEEL_NAMES: Record<PremiumVoice['feel'], string> = {
  bright: '밝은',
  calm: '차분한',
  sns: 'SNS',
  story: '이야기',
  news: '뉴스',
  senior: '어르신',
  cute: '귀여운',
  foreign: '외국인',
};

export const STYLE_NAMES: Record<(typeof TTS_STYLE_KEYS)[number], string> = {
  plain: '기본',
  bright: '밝게',
  calm: '차분하게',
  urgent: '긴박하게',
  trust: '믿음직하게',
  warm: '따뜻하게',
  firm: '단호하게',
};

export const OWN_VOICE_TEXTS = {
  title: '내 목소리',
  name: (number: number) => `내 목소리 ${number}`,
  about: '내 목소리를 녹음해 두면 AI가 그 목소리로 읽어요. 본인 목소리만 쓸 수 있어요.',
  make: '내 목소리 만들기',
  remove: (name: string) => `${name} 지우기`,
  removeSure: '정말 지우기',
  readAloud: '먼저 이 문장을 소리 내어 읽어 주세요',
  talk: (least: number, most: number) =>
    `이제 조용한 곳에서 ${least}초에서 ${most}초 동안 편하게 말해 주세요`,
  record: '녹음 시작',
  stop: (seconds: number) => `녹음 끝내기 · ${seconds}초`,
  tooShort: (least: number) => `${least}초는 녹음해야 해요`,
  resend: '녹음 다시 보내기',
  cancel: '그만두기',
  noMicrophone: '마이크를 쓸 수 없어요. 연결과 권한을 확인해 주세요',
  nothingHeard: '녹음된 소리가 없어요. 다시 녹음해 주세요',
  notMatched: '문장을 알아듣지 못했어요. 또박또박 다시 읽어 주세요',
  made: '내 목소리를 만들었어요. 목소리 목록에서 고를 수 있어요',
};

export const REVOICE_TEXTS = {
  change: '목소리 바꾸기',
  changeAbout: '영상 속 말을 다른 목소리로 바꿔요. 60초까지 돼요.',
  voice: '바꿀 목소리',
  given: (number: number) => `AI 목소리 ${number}`,
  changeNow: '이 목소리로 바꾸기',
  ownSpeeds: '컷마다 속도가 다르면 바꿀 수 없어요',
  changed: '목소리를 바꾸고 영상 소리는 껐어요',
  changedPartly: '앞의 60초만 바꿨어요. 영상 소리를 꺼서 그 뒤에는 말이 들리지 않아요',
  dub: '더빙',
  dubAbout: '자막을 번역해서, 위에서 고른 언어와 목소리로 제때에 읽어요.',
  dubNow: '더빙 만들기',
  dubLanguage: (spoken: string) => `위에서 ${spoken}가 아닌 언어를 골라 주세요`,
  dubVoice: '이 목소리로는 더빙할 수 없어요. 다른 목소리를 골라 주세요',
  dubbed: '더빙을 넣고 영상 소리는 껐어요',
  leftOut: (count: number) => `자막이 많아서 뒤의 ${count}줄은 읽지 않았어요`,
  coming: stillComing('목소리'),
  lost: neverCame('목소리'),
  late: cameBehind('목소리'),
  useAnyway: '그래도 넣기',
  same: '이 목소리는 이미 들어 있어요',
  makeAnother: '새로 만들기',
  cutsChanged: '번역하는 동안 컷이 바뀌었어요. 더빙 만들기를 다시 눌러 주세요',
  unread: '영상을 읽지 못해서 시작하지 않았어요. 다시 해 주세요',
  trimmed: (count: number) => `${count}줄은 길어서 끝이 잘렸어요`,
};

const NOT_HEARD = '소리가 오지 않았어요. 다시 해 주세요';

/** Messages for voices that differ from those for pictures and videos. */
export const VOICE_FAILURES: Readonly<Record<string, string | undefined>> = {
  invalid: '이 소리나 글로는 만들 수 없어요. 확인하고 다시 해 주세요',
  full: '목소리를 더 만들 수 없어요. 쓰지 않는 목소리를 지워 주세요',
  retry: NOT_HEARD,
  late: NOT_HEARD,
  failed: '소리를 만들지 못했어요. 영상이나 녹음에 소리가 있는지 확인해 주세요',
  'add-failed': '소리를 저장하지 못했어요. 디스크 공간을 확인해 주세요',
};
