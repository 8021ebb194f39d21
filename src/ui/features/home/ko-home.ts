import type { DraftReason } from '#channel/drafts/draft-rules.ts';

export const HOME = {
  title: '긴 영상을 넣으면 쇼츠가 나와요',
  churchTitle: '설교를 넣으면 쇼츠가 나와요',
  row: '홈',
  nav: '화면',
  projects: '이어서 하기',
  all: '모두 보기',
  fewer: '접기',
  samples: '영상이 없다면 샘플로 해 보세요',
} as const;

export const PROJECT = {
  unopened: (why: string) => `작업을 열 수 없어요 · ${why}`,
  clips: (count: number) => `쇼츠 ${count}개`,
  exported: (count: number) => `${count}개 만듦`,
  noClips: '장면 고르기 전',
  model: (percent: number) => `음성 인식 파일 받는 중 ${percent}%`,
  more: (name: string) => `${name} 메뉴`,
  pick: '장면 더 고르기',
  addTag: '태그 더하기',
  removeTag: (tag: string) => `#${tag} 빼기`,
  tagsFull: '태그는 5개까지 달 수 있어요',
  badTag: '12자까지, 기호 없이 적어 주세요',
  anyTag: '모두',
  remove: '지우기',
  removeArmed: '한 번 더 누르면 지워요',
  removed: '작업을 지웠어요',
  removeFailed: '작업을 지우지 못했어요. 다시 해 주세요',
  sourcesLeft: (size: string) => `작업을 지웠어요. 쓰지 않는 원본이 ${size} 남아 있어요`,
  cleanSources: '원본도 지우기',
  sourcesGone: (size: string) => `원본 ${size}를 휴지통으로 보냈어요. 휴지통을 비우면 자리가 나요`,
  sourcesKept: '원본은 그대로 두었어요',
} as const;

/** Texts for work that has ended in another project. */
export const END_TOAST = { open: '열기' } as const;

export const DATES = {
  now: '방금 전',
  minutes: (count: number) => `${count}분 전`,
  hours: (count: number) => `${count}시간 전`,
  yesterday: '어제',
  day: (month: number, day: number) => `${month}월 ${day}일`,
  year: (year: number, month: number, day: number) => `${year}년 ${month}월 ${day}일`,
} as const;

export const SAMPLE = {
  badge: '샘플',
  opening: '여는 중',
  failed: '샘플을 열지 못했어요. 다시 해 주세요',
  line: '샘플로 해 보기',
  later: '지금 하는 일이 끝나면 열 수 있어요',
} as const;

/** What to type in a terminal. It also helps where an FFmpeg is there but old or incomplete. */
const FFMPEG_COMMANDS: Record<string, string> = {
  darwin: 'brew install ffmpeg-full',
  win32: 'winget install Gyan.FFmpeg',
};

export const FFMPEG = {
  none: '영상을 열고 만들려면 FFmpeg가 필요해요',
  old: '지금 FFmpeg는 너무 오래됐어요',
  partial: '지금 FFmpeg로는 못 만드는 영상이 있어요',
  noSpeech: '받아쓰기 프로그램이 없거나 막혀 있어요',
  noSpeechNext(platform = '') {
    return platform === 'darwin'
      ? '터미널에서 「brew install cmake」 명령을 실행한 뒤 npm start로 다시 켜 주세요'
      : '백신이 막았을 수 있어요. 백신에서 whisper-cli를 허용한 뒤 앱을 다시 켜 주세요';
  },
  install(what: string, platform = '') {
    const command = FFMPEG_COMMANDS[platform];
    return `${command ? `터미널에서 「${command}」 명령을 실행한` : `${what} 설치한`} 뒤 앱을 다시 켜 주세요`;
  },
} as const;

export const UPDATE = {
  readOnly: (platform?: string) =>
    platform === 'darwin'
      ? '앱을 응용 프로그램 폴더로 옮기면 업데이트할 수 있어요'
      : '앱 폴더를 홈 폴더로 옮기면 업데이트할 수 있어요',
  available: (version: string) => `새 버전(${version})이 나왔어요`,
  downloading: (percent: number) => `새 버전 받는 중 ${percent}%`,
  busy: '하던 일이 끝나면 업데이트해요',
  ready: '새 버전이 준비됐어요',
  actions: { download: '받기', install: '다시 켜기', retry: '다시 하기' },
} as const;

export const WATCH = { label: '새 영상이 올라왔어요', make: '쇼츠 만들기' } as const;

export const DRAFT_REASONS: Readonly<Record<DraftReason, string>> = {
  cap: '초안은 하루에 3개까지 만들어요. 이 영상은 직접 만들어 주세요',
  late: '하루 넘게 차례가 오지 않았어요. 직접 만들어 주세요',
  consent: '약관 동의나 성인 확인이 빠졌어요. 이 영상을 직접 만들면 그때 물어봐요',
  stopped: '만드는 도중에 멈췄어요. 직접 만들어 주세요',
  download: '영상을 받지 못했어요. 직접 만들어 주세요',
  transcribe: '받아쓰기를 하지 못했어요. 직접 만들어 주세요',
  recommend: '장면 추천을 받지 못했어요. 직접 만들어 주세요',
  save: '저장하지 못했어요. 디스크에 자리가 있는지 봐 주세요',
  length: '초안은 1분에서 3시간 사이의 영상으로만 만들어요',
  live: '방송이 끝난 뒤에 가져올 수 있어요',
  login: '로그인하면 다음 영상부터 만들어요',
  failed: '잘 안됐어요. 직접 만들어 주세요',
};

export const AUTO_DRAFT = {
  mark: '자동 초안',
  ready: (count: number) => `쇼츠 초안 ${count}개를 만들어 두었어요`,
  working: '새 영상으로 초안을 만들고 있어요',
  queued: (count: number) => `새 영상 ${count}편이 초안을 기다려요`,
  note: (title: string, why: string) => (title ? `「${title}」 ${why}` : why),
  view: '보기',
  okay: '알겠어요',
  noTitle: '제목 없는 영상',
  clips: (count: number) => `클립 ${count}개`,
  results: { made: '만들었어요', skipped: '건너뛰었어요', failed: '만들지 못했어요' },
} as const;

export const LONG_HOME = {
  row: '긴 영상 다듬기',
  help: '쉬는 곳과 군말을 덜어 내고 한 편으로 만들어요',
  title: '긴 영상을 지루하지 않게 다듬어요',
  about:
    '강의, 인터뷰, 브이로그에서 쉬는 곳과 군말을 덜어 내고 자막을 얹어요. 자르기 전에 얼마나 남는지 먼저 보여 드려요.',
} as const;
