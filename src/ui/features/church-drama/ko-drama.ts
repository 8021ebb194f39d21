import type { DramaLook, DramaStory, StepKind } from '#church/drama/drama-types.ts';
import type { ShownEpisode } from '#church/drama/requests.ts';
import { backTo, LIMITS_USED, ofOtherAccount } from '#shared/ko-earlier.ts';
import { clockSeconds, durationText } from '#shared/time-text.ts';
import { churchReasonText } from '#ui/features/church-home/ko-church.ts';
import { WAITING } from '#ui/features/scratch/ko-scratch.ts';

export const SCREEN = {
  title: '설교 드라마',
  hint: '설교 속 이야기를 AI가 그리고, 설교하신 목소리를 그대로 입혀요',
  making: '드라마 만들기',
  runs: '내 드라마',
  loading: '드라마를 불러오고 있어요',
  unlisted: '드라마 목록을 불러오지 못했어요',
  retry: '다시 불러오기',
  empty: '아직 만든 드라마가 없어요',
  emptyHint: '설교를 고르고 이야기를 찾아보세요. 한 편은 20초에서 90초예요',
} as const;

export const FORM = {
  noProject: '먼저 설교 영상이 있어야 해요',
  noProjectHint: '홈에서 설교 영상을 넣고 말을 글로 옮기면 여기서 고를 수 있어요',
  toHome: '설교 영상 넣기',
  project: '설교',
  scope: '찾을 곳',
  whole: '설교 전체에서',
  clip: (title: string) => `클립: ${title}`,
  find: '이야기 찾기',
  findOthers: '다른 이야기 찾기',
  hearing: '말을 글로 옮기고 있어요. 다 되면 바로 이야기를 찾을 수 있어요',
  finding: '설교에서 그림이 될 이야기를 찾고 있어요',
  stories: '이야기',
  most: (count: number) => `한 번에 ${count}편까지`,
  shortened: '길어서 앞부분만 써요',
  made: '내 드라마에 있어요',
  style: '그림체',
  mode: '움직임',
  model: '품질',
  start: (count: number) => (count > 0 ? `${count}편 만들기` : '만들기'),
  nonePicked: '이야기를 하나 이상 골라 주세요',
  startAgain: '고른 이야기로 만든 드라마가 아래에 있어요. 여기서 누르면 처음부터 새로 한 편 더 만들어요',
  startHint: '몇 분 걸려요. 영상에는 AI로 만들었다는 표시가 들어가요',
  cancel: '취소',
} as const;

export const STORY_NAMES: Record<DramaStory, string> = { bible: '성경 이야기', modern: '오늘의 이야기' };

export const LOOKS: { [Part in keyof DramaLook]: Record<DramaLook[Part], { name: string; hint: string }> } = {
  style: {
    cinema: { name: '영화', hint: '실제로 찍은 영화처럼 그려요' },
    watercolor: { name: '수채화', hint: '맑고 부드럽게 번지는 그림이에요' },
    picturebook: { name: '그림책', hint: '따뜻한 그림책의 한 쪽처럼 그려요' },
    sacred: { name: '성화', hint: '빛이 깊은 옛 성화처럼 그려요' },
    webtoon: { name: '웹툰', hint: '선이 또렷한 만화처럼 그려요' },
    anime: { name: '애니메이션', hint: '만화 영화의 한 장면처럼 그려요' },
    kids: { name: '어린이', hint: '주일학교에 어울리게 둥글고 밝게 그려요' },
    story: { name: '동화', hint: '옛이야기의 삽화처럼 그려요' },
  },
  mode: {
    still: { name: '그림만', hint: '그림 위를 천천히 훑어요. 가장 빨라요' },
    mix: { name: '그림과 영상', hint: '중요한 장면만 영상으로 움직여요' },
    video: { name: '영상 위주', hint: '장면을 영상으로 움직여요. 가장 오래 걸려요' },
  },
  model: {
    basic: { name: '기본', hint: '대부분의 이야기에 알맞아요' },
    pro: { name: '고급', hint: '더 공들여 만들어요' },
  },
};

export const secondsText = (seconds: number) => durationText(clockSeconds(seconds));

export const STATUS_NAMES: Record<ShownEpisode['status'], string> = {
  todo: '기다리는 중',
  running: '만드는 중',
  paused: '멈춤',
  failed: '못 만듦',
  'build-failed': '잇지 못함',
  done: '완성',
};

export const STAGES = {
  plan: '장면을 나누고 있어요',
  cast: '인물을 그리고 있어요',
  scene: '장면을 그리고 있어요',
  clip: '장면을 영상으로 만들고 있어요',
  build: '목소리에 맞춰 잇고 있어요',
  wait: WAITING.failed,
  done: '다 만들었어요',
} as const;

export const RUN = {
  listed: '설교 드라마를 만드는 중',
  count: (episodes: number) => `${episodes}편`,
  queued: '앞의 드라마가 끝나면 시작해요',
  stopping: '멈추고 있어요',
  stop: '멈추기',
  resume: '이어서 만들기',
  untitled: '설교 드라마',
  working: '만들고 있어요',
  castWait: (seconds: number) => `이 인물들로 그릴까요? ${seconds}초 뒤에 그대로 이어 가요`,
  castOk: '이대로 그리기',
  redrawing: '다시 그리고 있어요',
  waitsForBuild: '새로 그린 것이 아직 영상에 들어가지 않았어요',
  rebuild: '영상에 넣기',
  gone: '영상 파일이 지워졌어요',
  joinAgain: '영상 다시 잇기',
  play: '영상 보기',
  open: '자막 넣어 열기',
  reopen: '작업 열기',
  isBusy: '하던 일이 끝나면 할 수 있어요',
  board: '장면 보기',
  cast: '인물',
  scenes: '장면',
  scene: (index: number) => `장면 ${index + 1}`,
  borrowed: '옆 장면 그림',
  moving: '영상',
  noPicture: '그림 없음',
} as const;

export const REDRAW = {
  action: {
    cast: (name: string) => `${name} 다시 그리기`,
    scene: (name: string) => `${name} 다시 그리기`,
    clip: (name: string) => `${name} 영상 다시 만들기`,
  } satisfies Record<StepKind, unknown>,
  back: backTo,
  hint: {
    cast: '이 인물이 나오는 장면도 새 얼굴로 그려요',
    scene: '새 그림으로 영상을 다시 이어요',
    clip: '그림은 그대로 두고 움직임만 새로 만들어요',
  } satisfies Record<StepKind, string>,
  cap: (times: number) => `${times}번까지 할 수 있어요`,
  keepsFace: (scenes: string) => `${scenes}: 더 그릴 수 없어서 지금 얼굴로 남아요`,
  losesClip: (scenes: string) =>
    `${scenes}: 영상은 더 만들 수 없어서 그림으로 바뀌어요. 이전 그림으로 되돌리면 지금 영상이 다시 나와요`,
  note: '바라는 점',
  noteHint: '바라는 점이 있으면 적어 주세요. 예: 해 질 녘으로',
  go: '다시 만들기',
} as const;

const KEPT = '만든 것은 그대로 있어요';
const REASONS: Readonly<Record<string, string>> = {
  canceled: `멈췄어요. ${KEPT}`,
  closed: `앱이 꺼져서 멈췄어요. ${KEPT}`,
  unavailable: '서버에 닿지 않아요. 인터넷 연결을 확인하고 다시 해 주세요',
  files: '이 컴퓨터의 파일을 읽거나 쓰지 못했어요. 폴더가 잠겨 있지 않은지 보고 다시 해 주세요',
  auth: '로그인이 풀려서 멈췄어요. 로그인한 상태에서 이어서 해 주세요',
  account: ofOtherAccount('드라마'),
  ...LIMITS_USED,
  busy: '서버가 붐벼요. 잠시 뒤에 다시 해 주세요',
  blocked: 'AI가 그릴 수 없는 내용이에요. 다른 대목이나 다른 말로 해 주세요',
  upstream: 'AI가 만들지 못했어요. 잠시 뒤에 다시 해 주세요',
  invalid: '이 대목으로는 만들 수 없어요. 다른 대목을 골라 주세요',
  source:
    '설교 영상을 찾을 수 없어요. 작업을 열어 영상을 다시 고르거나, 작업을 지웠다면 홈에서 같은 영상을 다시 넣어 주세요',
  cap: '다시 만들 수 있는 횟수를 다 썼어요. 다른 장면을 고치거나 새로 한 편 만들어 주세요',
  drawing: '이미 이 인물로 장면을 그리고 있어요. 다 되면 새 얼굴로 다시 그릴 수 있어요',
  build: '영상을 잇지 못했어요. 디스크에 자리가 있는지, 설교 영상이 그대로 있는지 보고 다시 해 주세요',
  fetch: '만든 것을 받아 오지 못했어요. 인터넷 연결을 확인하고 다시 해 주세요',
  'no-picture': '그림이 나오지 않았어요. 다른 그림체나 다른 대목으로 해 주세요',
  'no-words':
    '아직 말을 글로 옮기지 않은 영상이에요. 작업을 열어 말을 글로 옮기면 여기서 이야기를 찾을 수 있어요',
  'no-story': '드라마로 만들 이야기를 찾지 못했어요. 원하는 대목을 클립으로 만들어 골라 주세요',
  'short-video': '20초보다 짧은 영상이라 드라마로 만들 수 없어요. 다른 설교를 골라 주세요',
  'too-short': '20초보다 짧은 클립이에요. 클립을 늘리거나 설교 전체에서 찾아 주세요',
  'no-video': '완성된 영상 파일이 없고, 다시 이어 붙이지도 못했어요',
};

export const dramaReasonText = (reason?: string | null) => churchReasonText(reason, REASONS);
