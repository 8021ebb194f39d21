import {
  backTo,
  cameBehind,
  hereBefore,
  LIMITS_USED,
  neverCame,
  ofOtherAccount,
  stillComing,
} from '#shared/ko-earlier.ts';
import { particleAfter } from '#shared/particles.ts';
import type { ScenePick, SceneRole } from '#shared/scratch/plan.ts';
import type { PhotoKind } from '#shared/scratch/read-types.ts';
import type { BoardCard, BoardGroup } from '#shared/scratch/run.ts';
import { clockSeconds, clockText, durationText } from '#shared/time-text.ts';
import { OTHER_USER } from '#ui/account/ko-sign-in.ts';

export const PAGE = {
  title: '영상 없이 만들기',
  hint: '주제나 링크, 사진만 있으면 대본부터 목소리와 자막까지 만들어요',
  noServer: '대본은 AI 서버가 쓰는데, 이 버전에는 연결된 서버가 없어요',
  /** The server can't be reached, or doesn't write now. */
  off: {
    why: '지금은 대본을 쓸 수 없어요',
    next: '대본을 쓰려면 AI 서버에 연결돼야 해요. 재료는 미리 모아 둘 수 있어요',
  },
  checkAgain: '다시 확인',
  lastMade: (title: string) => `마지막으로 만든 영상 · ${title}`,
  toResult: '결과 보기',
};

export const INPUT = {
  title: '무엇으로 만들까요',
  empty: '모두 비우기',
  undoEmpty: '비운 것 되돌리기',
  text: '주제나 글',
  example: (example: string) => `예: ${example}`,
  link: '링크',
  linkHint: '상품, 가게, 기사 링크 붙여넣기',
  readLink: '읽기',
  dropLink: '링크 빼기',
  drop: (hasVideos: boolean) => `사진, ${hasVideos ? '영상, ' : ''}문서를 여기에 끌어다 놓으세요`,
  pickers: { photo: '사진 고르기', video: '영상 고르기', doc: '문서 고르기', page: '주보 사진 고르기' },
  pagesFull: '주보 사진은 4장까지 넣을 수 있어요',
  bulletin: (place: number) => `주보 ${place}`,
  bulletinUse: '글만 읽어요',
  dropBulletin: (place: number) => `주보 ${place} 빼기`,
  photosFull: '사진은 10장까지 넣을 수 있어요',
  videosFull: '영상은 5개까지 넣을 수 있어요',
  photoSwitch: (place: number) => `사진 ${place} 쓰기`,
  dropPhoto: (place: number) => `사진 ${place} 빼기`,
  productMark: '상품',
  markHint: '상품이 잘 보이는 사진에 「상품」을 누르면, AI 그림에도 그 상품이 나와요',
  markProduct: (place: number) => `사진 ${place}에 상품 표시`,
  slices: '상세 이미지에서 글자 없는 부분이에요. 누르면 사진으로 써요',
  slice: (place: number) => `조각 ${place} 쓰기`,
  dropVideo: (place: number) => `영상 ${place} 빼기`,
  video: (seconds: number, clips: number) => `${durationText(clockSeconds(seconds))} · 장면 ${clips}개`,
  dropDoc: '문서 빼기',
  pages: (count: number) => `${count}쪽`,
  letters: (count: number) => `${count.toLocaleString('ko')}자`,
  firstLetters: (count: number) => `글이 길어서 앞 ${count.toLocaleString('ko')}자만 써요`,
  productName: '상품 이름',
  price: '가격(원)',
  sale: '할인가(원)',
  item: (place: number) => `${place}위`,
  itemLink: (place: number) => `${place}위 링크`,
  itemLinkHint: '링크 (없어도 돼요)',
};

export const PHOTO_KIND_NAMES: Record<PhotoKind, string> = {
  product: '상품 사진',
  lifestyle: '일상 사진',
  detail: '상세 이미지',
  screen: '화면',
  banner: '배너',
};

export const SETTINGS = {
  title: '어떤 영상으로 만들까요',
  tooLarge: '한 번에 보내기엔 자료가 커요. 주보 사진이나 문서를 하나 빼 주세요',
  template: '쓰임',
  length: '길이',
  seconds: (seconds: number) => `${seconds}초`,
  voice: '목소리',
  plainVoice: '기본 목소리',
  missing: (labels: readonly string[]) => `더 필요해요: ${labels.join(', ')}`,
  helpful: (labels: readonly string[]) => `있으면 더 좋아요: ${labels.join(', ')}`,
  empty: '글이나 링크, 사진을 먼저 넣어 주세요',
  reading: '재료를 읽고 있어요',
  running: '영상을 만들고 있어요',
  previewing: '미리 만드는 게 끝나면 할 수 있어요',
  ask: '질문 받고 쓰기',
  askHelp: '몇 가지를 먼저 고르면 대본이 더 잘 맞아요',
  plan: '대본 쓰기',
  planAgain: '대본 다시 쓰기',
};

export const PLAN = {
  title: '대본',
  about: (scenes: number, seconds: number) => `장면 ${scenes}개 · 약 ${durationText(seconds)}`,
  toDraw: (pictures: number, videos: number) =>
    (pictures > 0 ? ` · AI 그림 ${pictures}장` : '') + (videos > 0 ? ` · AI 영상 ${videos}개` : ''),
  kept: (said: string) => `「${said}」${particleAfter(said, '를')} 반영했어요`,
  notKept: (said: string, why = '') => `「${said}」 ${why}`,
  brand: (name: string, generic: string) =>
    `상표 이름 「${name}」 대신 「${generic}」${particleAfter(generic, '라고')} 쓸까요?`,
  brandYes: '바꾸기',
  brandNo: '그대로 두기',
  line: (scene: number) => `장면 ${scene} 대사`,
  listen: '들어 보기',
  stopListening: '그만 듣기',
  draw: '미리 그리기',
  drawAgain: '다시 그리기',
  picturesComing: '그려 둔 그림을 찾고 있어요',
  backToPicture: backTo('그림'),
  earlierPicture: hereBefore('그림'),
  comingPicture: stillComing('그림'),
  latePicture: cameBehind('그림'),
  note: (scene: number) => `장면 ${scene} 그림에 바라는 점`,
  noteHint: '바라는 점 (예: 더 밝게)',
  productVideo: '상품 영상',
  movingFull: (count: number) => `이 길이에는 움직이는 장면을 ${count}개까지 넣을 수 있어요`,
  remove: (scene: number) => `장면 ${scene} 빼기`,
  fewest: '장면은 3개 이상이어야 해요',
  reuses: (scene: number) => `장면 ${scene} 그림을 다르게 잘라 써요`,
  placed: '사진 속 장소로 그려요',
  fromProduct: '상품 그림에서 시작해요',
  fromPhoto: '사진에서 시작해요',
  cards: { price: '가격', rank: '순위', step: '단계', before: '전', after: '후' } as Record<string, string>,
  shorten: (count: number) => `장면 ${count}개로 줄이기`,
  cantShorten: '카드가 있는 장면만 남아서 더 줄일 수 없어요',
  earlier: backTo('대본'),
  blankLine: '대사가 빈 장면을 채우거나 빼 주세요',
  make: '영상 만들기',
  labelled: 'AI로 만든 것이 들어 있다고 파일 정보에 적혀요',
};

export const PICK_NAMES: Record<ScenePick, string> = {
  photo: '내 사진',
  stock: '무료 사진',
  image: 'AI 그림',
  video: 'AI 영상',
  i2v: 'AI 영상',
  card: '글자 카드',
  'own-video': '내 영상',
};

export const ROLE_NAMES: Record<SceneRole, string> = {
  hook: '첫마디',
  problem: '고민',
  use: '쓰는 모습',
  benefit: '좋은 점',
  proof: '근거',
  offer: '혜택',
  cta: '마무리',
};

export const RUN = {
  running: '영상을 만들고 있어요',
  paused: '잠시 멈췄어요',
  failed: '영상을 만들지 못했어요',
  mayLeave: '다른 화면으로 가도 계속 만들어요',
  count: (done: number, all: number) => `${all}개 중 ${done}개 끝`,
  elapsed: clockText,
  stop: '멈추기',
  resume: '이어서 만들기',
  nothingLost: '받아 둔 목소리와 그림은 그대로 있어서, 이어서 만들어도 다시 만들지 않아요',
  fell: (wanted: string, got: string) => `${wanted} 대신 ${got}`,
  otherPhoto: '다른 사진',
  moved: '움직여요',
};

/** Messages by the reason for which a run waits. */
export const WAITING = {
  ...LIMITS_USED,
  failed: '서버의 대답을 기다리고 있어요. 인터넷이 끊겼어도 연결되면 저절로 이어서 만들어요',
};

export const STAGE_NAMES: Record<BoardGroup, string> = {
  voice: '목소리',
  scene: '장면',
  move: '움직임',
  build: '이어 붙이기',
};

export const CARD_STATES: Record<BoardCard['state'], string> = {
  wait: '기다리는 중',
  drawing: '준비하는 중',
  moving: '움직임 넣는 중',
  failed: '만들지 못했어요',
  done: '됐어요',
};

export const RESULT = {
  title: '다 만들었어요',
  open: '편집하기',
  feels: '다른 느낌으로 만들기',
  feelsHint: '그림은 그대로 두고 대사와 순서만 바꿔서 새 작업으로 만들어요',
  feelsLoading: '다른 느낌을 생각하고 있어요',
  feelsFailed: '다른 느낌을 받지 못했어요',
  feelsEarlier: '고친 대사로는 아직 받지 못했어요. 여기 있는 건 고치기 전 대사로 쓴 느낌이에요',
  earlierFilm: backTo('영상'),
  retry: '다시 하기',
  about: PLAN.about,
  pickFirst: '느낌을 하나 골라 주세요',
  runFeel: '이 느낌으로 만들기',
  close: '닫기',
  ready: '새 영상을 다 만들었어요',
  gone: '작업이 지워졌고 만든 기록도 남아 있지 않아서 다시 열 수 없어요',
  silent: (scenes: readonly number[]) =>
    `장면 ${scenes.map((scene) => scene + 1).join(', ')}에는 목소리가 없어요`,
  allSilent: '목소리를 만들지 못해서 자막만 넣었어요',
  review: (count: number) => `다시 볼 장면이 ${count}개 있어요`,
};

export const RUN_LINES = {
  resume: '새 영상 이어서 만들기',
  ready: '다 만든 새 영상 열기',
  stalled: '곧 지워져요',
  broken: '만들던 기록을 읽을 수 없어요',
};

export const MESSAGES = {
  readingLink: '링크를 읽고 있어요',
  planning: '대본을 쓰고 있어요',
  comingPlan: stillComing('대본'),
  lostPlan: neverCame('대본'),
  knownPlan: hereBefore('대본'),
  latePlan: cameBehind('대본'),
  unusablePlan: '대본이 제대로 오지 않았어요. 다시 써 주세요',
  stale:
    '이 대본은 재료를 바꾸기 전에 썼어요. 조금만 다르면 아래 문장을 고치세요. 다시 쓰면 목소리와 그림도 새로 만들어요',
  oldScript: '대본을 쓴 지 일주일이 지나서 그림을 더 그릴 수 없어요. 그림이 없는 장면은 다른 재료로 만들어요',
  noQuestions: '물어볼 것이 없어요. 바로 대본을 써도 돼요',
  fileType: '여기에는 넣을 수 없는 파일이에요. 사진이나 문서를 넣어 주세요',
  oneDoc: '문서는 하나만 넣을 수 있어서 첫 번째 문서만 읽었어요',
  photoType: '이 사진 형식은 읽을 수 없어요. JPG나 PNG로 바꿔서 넣어 주세요',
  photosFailed: (count: number) => `사진 ${count}장은 읽지 못했어요. 다른 파일로 해 주세요`,
  videoFailed: '읽지 못한 영상이 있어요. 다른 파일로 해 주세요',
  shopClosed: '이 쇼핑몰은 링크로 읽을 수 없어요. 상품 사진과 설명을 직접 넣어 주세요',
  placeClosed: '이 장소는 링크로 읽을 수 없어요. 가게 사진과 소개를 직접 넣어 주세요',
  otherUser: ofOtherAccount('영상'),
  feelFailed: '이 느낌으로 시작하지 못했어요. 다시 해 주세요',
};

const NO_SERVER = '서버에 닿지 않아요. 인터넷 연결을 확인하고 다시 해 주세요';
const FULL_DISK = '디스크가 꽉 찼어요. 자리를 비우고 다시 해 주세요';
const OF_SERVER = {
  off: '지금은 AI 서버를 쓸 수 없어요. 잠시 뒤에 다시 해 주세요',
  unavailable: NO_SERVER,
  auth: '로그인하면 쓸 수 있어요',
  account: OTHER_USER,
  busy: '서버가 붐벼요. 잠시 뒤에 다시 해 주세요',
  ...LIMITS_USED,
  blocked: '이 내용으로는 만들 수 없어요. 표현을 바꿔 주세요',
  space: FULL_DISK,
};

/** Messages by the core's reason. */
export const FAILURES = {
  link: {
    blocked: '이 링크는 읽을 수 없어요. 내용을 복사해서 붙여 넣어 주세요',
    video: '영상 링크는 홈에서 넣어 주세요',
    size: '페이지가 너무 커요. 필요한 부분만 복사해서 붙여 넣어 주세요',
    type: '웹 페이지가 아닌 링크예요. 파일을 받아서 끌어다 놓아 주세요',
    failed: '링크를 읽지 못했어요. 주소를 확인해 주세요',
  },
  doc: {
    type: '이 문서 형식은 읽을 수 없어요. TXT, DOCX, HWPX, PDF로 넣어 주세요',
    size: '문서가 너무 커요. 필요한 부분만 넣어 주세요',
    pages: 'PDF는 20쪽까지 읽을 수 있어요',
    failed: '문서를 읽지 못했어요. 내용을 복사해서 붙여 넣어 주세요',
  },
  plan: {
    ...OF_SERVER,
    invalid: '재료가 너무 많거나 맞지 않아요. 조금 줄여서 다시 해 주세요',
    retry: MESSAGES.unusablePlan,
    failed: '대본을 쓰지 못했어요. 다시 해 주세요',
  },
  listen: { ...OF_SERVER, failed: '목소리를 듣지 못했어요. 다시 해 주세요' },
  preview: { ...OF_SERVER, failed: '그림을 그리지 못했어요. 다시 해 주세요' },
  run: {
    ...OF_SERVER,
    cancelled: '하던 데까지 저장해 뒀어요',
    canceled: NO_SERVER,
    auth: '로그인이 풀렸어요. 다시 로그인하면 이어서 만들 수 있어요',
    account: ofOtherAccount('영상'),
    busy: '다른 일로 바빠서 멈췄어요. 잠시 뒤에 이어서 만들어 주세요',
    upstream: 'AI 서버가 대답하지 않아요. 잠시 뒤에 이어서 만들어 주세요',
    fetch: '다 만든 그림이나 목소리를 받지 못했어요. 이어서 만들면 다시 받아요',
    moved:
      '고른 영상이 제자리에 없어요. USB를 다시 꽂거나 파일을 원래 자리에 돌려놓고 다시 눌러 주세요. 이제 없는 영상이면 위 재료에서 빼고 대본을 다시 써 주세요',
    broken: '만들던 기록을 읽을 수 없어요. 대본부터 다시 써 주세요',
    notfound: '만들던 기록을 찾을 수 없어요. 대본부터 다시 써 주세요',
    project: '영상은 다 됐는데 작업을 열지 못했어요. 이어서 만들면 다시 열어요',
    failed: '만들다가 문제가 생겼어요. 다시 해 주세요',
  },
};
