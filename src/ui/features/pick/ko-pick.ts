import { backTo, cameBehind, hereBefore, neverCame, stillComing } from '#shared/ko-earlier.ts';
import type { RecommendGenre } from '#shared/project/checks/recommendation.ts';

export const PICK = {
  title: (count: number) => `쇼츠로 좋은 장면 ${count}개를 찾았어요`,
  aiTitle: (count: number) => `AI와 함께 좋은 장면 ${count}개를 찾았어요`,
  ask: 'AI에게 추천받기',
  askAgain: '다시 추천받기',
  earlier: backTo('추천'),
  otherWay: '다른 방법으로 만들기',
  facts: (clock: string, sentences: number) => `전체 ${clock} · 문장 ${sentences}개`,
  hint: '마우스를 올리면 재생돼요. 마음에 드는 것만 골라 주세요. 길이는 편집할 때 바꿀 수 있어요.',
  none: '말이 없는 영상이라 장면을 찾지 못했어요',
  noneNext: '앞부분으로 시작해서 직접 잘라 보세요.',
  script: '대본 보기',
  sound: '소리 켜기',
  mute: '소리 끄기',
  band: '영상 전체',
  choose: (title: string) => `${title} 고르기`,
  edit: '바로 편집',
  open: '이어서 편집',
  picked: (count: number) => (count > 0 ? `${count}개 골랐어요` : '아직 고르지 않았어요'),
  own: '직접 자르기',
  resume: '하던 편집으로',
  go: (count: number) => (count > 0 ? `고른 ${count}개 편집하기` : '편집하기'),
  exportNow: '바로 만들기',
  exportNowTip: '고치지 않고 그대로 영상으로 만들어요',
  goOff: '먼저 마음에 드는 장면을 골라 주세요',
  /** Names the clip's films, too, so the project's name tells them apart. */
  ownClip: (place: number, project: string) => `쇼츠 ${place} · ${project}`,
  ownPart: (whole: string, seconds: number) => `${whole} 중 처음 ${seconds}초예요. 컷의 끝을 끌면 더 나와요`,
  unsaved: '저장하지 못했어요. 디스크에 자리가 있는지 확인하고 다시 해 주세요',
} as const;

export const MAKE = {
  title: '이 영상으로 무엇을 만들까요?',
  ways: {
    ai: {
      name: 'AI 쇼츠 추천',
      help: '대본을 AI에게 보내서 쇼츠로 좋은 장면을 골라 받아요.',
      go: '장면 찾기',
    },
    long: {
      name: '긴 영상 다듬기',
      help: '쉬는 곳과 군말을 덜어 내고 한 편으로 만들어요.',
      go: '다듬기 시작',
    },
    whole: {
      name: '통째로 쓰기',
      help: '자르지 않고 영상 전체에 자막을 얹어서 시작해요.',
      go: '통째로 시작',
    },
    hand: { name: '직접 자르기', help: '앞부분으로 시작해서 대본을 보며 직접 잘라요.', go: '편집 시작' },
  },
  last: '지난번',
  now: '바로 시작',
  aiTime: '1분쯤 걸려요',
  longTime: '몇 초면 돼요',
} as const;

export const ASK = {
  genre: '어떤 영상인가요',
  length: '쇼츠 길이',
  lengthNote: '두 개까지',
  seconds: (seconds: number) =>
    seconds < 120
      ? `${seconds}초`
      : `${Math.floor(seconds / 60)}분${seconds % 60 ? ` ${seconds % 60}초` : ''}`,
  wish: '바라는 점',
  wishHint: '비워 둬도 돼요. 예: 초보에게 도움이 되는 부분 위주로',
  sermonWishHint: '비워 둬도 돼요. 예: 지친 분께 위로가 되는 부분 위주로',
  range: '살펴볼 구간',
  rangeEnds: { from: '구간 시작', to: '구간 끝' },
  cutOff: (clock: string) => `말이 너무 많아서 ${clock}까지만 살펴봐요. 뒤쪽은 구간을 옮겨서 찾아 주세요`,
  noSpeech: '고른 구간에 말이 없어요',
  textScenes: '대본으로 나눈 장면 보기',
  cards: '장면으로 돌아가기',
} as const;

export const GENRE_NAMES: Record<RecommendGenre, string> = {
  vlog: '브이로그',
  interview: '인터뷰',
  lecture: '강의',
  review: '리뷰',
  news: '뉴스',
  sports: '스포츠',
  cooking: '요리',
  travel: '여행',
  beauty: '뷰티',
  fitness: '운동',
  game: '게임',
  music: '음악',
  comedy: '코미디',
  pet: '반려동물',
  kids: '키즈',
  finance: '재테크',
  tech: '테크',
  talk: '토크',
  church: '설교',
  podcast: '팟캐스트',
  webinar: '웨비나',
  variety: '예능',
  current: '시사',
};

export const RUN = {
  waiting: 'AI가 좋은 장면을 찾고 있어요',
  leave: '홈으로 나가도 계속 찾아요.',
  cancel: '그만 찾기',
  coming: stillComing('추천'),
  lost: neverCame('추천'),
  busy: '장면을 찾는 중이에요',
  failed: 'AI 추천을 받지 못했어요. 잠시 뒤에 다시 해 주세요',
  unkept: '받은 추천을 저장하지 못했어요. 디스크에 자리가 있는지 확인하고 다시 해 주세요',
  tooLong: '바라는 점을 300자 안으로 줄여 주세요',
  partial: '두 길이 가운데 한쪽만 받았어요',
  known: hereBefore('추천'),
  cameBehind: (button: string) => cameBehind('추천', button),
  more: '더 찾아보기',
  looking: 'AI가 더 찾고 있어요',
  added: (count: number) => `장면 ${count}개를 더 찾았어요`,
  noMore: '더 찾은 장면이 없어요',
  left: `넣지 못한 장면은 「${PICK.earlier}」에 있어요`,
  noWish: 'AI도 그런 장면은 찾지 못했어요',
  wishCovered: '그 이야기는 이미 찾은 장면에 다 들어 있어요',
  moreOff: { full: '장면은 15개까지 둘 수 있어요', noRoom: '남은 구간이 짧아서 더 찾을 곳이 없어요' },
} as const;

export const SEARCH = {
  label: '찾고 싶은 이야기',
  go: '찾기',
  wish: 'AI에게 부탁',
  empty: '찾고 싶은 이야기를 적어 주세요',
  found: (count: number) => `대본에서 ${count}곳을 찾았어요`,
  partly: (count: number) => `자리가 모자라서 ${count}곳만 넣었어요`,
  none: (query: string) => `대본에 ‘${query}’ 이야기가 없어요`,
  vague: '두 글자 이상의 구체적인 낱말로 찾아 주세요',
  made: '찾은 곳은 이미 클립으로 만들었어요',
  full: '장면이 15개로 꽉 차서 넣지 못했어요',
} as const;

export const VIEW = {
  sort: '순서',
  sorts: [
    { value: 'score', label: '추천 순' },
    { value: 'time', label: '나오는 순' },
    { value: 'length', label: '짧은 순' },
  ],
  length: '길이',
  lengths: [
    { value: 'all', label: '모든 길이' },
    { value: 'short', label: '30초까지' },
    { value: 'mid', label: '30초~1분' },
    { value: 'long', label: '1분 넘게' },
  ],
  none: '이 길이의 장면은 없어요',
  showAll: '모든 길이 보기',
} as const;

export const CHOICES = {
  title: (count: number) => (count > 0 ? `클립에 넣을 것 ${count}개` : '클립에 넣을 것'),
  hook: '센 한마디로 시작',
  hookNote: '눈길 끄는 말을 맨 앞에',
  hooks: [
    { value: 'off', label: '안 함' },
    { value: 'copy', label: '앞에 한 번 더' },
    { value: 'move', label: '앞으로 옮기기' },
  ],
  cover: '원본 자막 가리기',
  covers: {
    off: '영상에 박힌 자막을 찾아서 흐리게 해요',
    running: '박힌 자막을 찾고 있어요',
    found: '찾은 자막을 흐리게 가려요',
    none: '박힌 자막이 없는 영상이에요',
    failed: '자막을 찾지 못했어요. 다시 켜 보세요',
  },
  talk: '두 사람 대화',
  talkNote: '편집기에서 열면 말하는 사람을 꽉 채워요',
  translate: '자막 번역',
  language: '번역할 언어',
  translations: [
    { value: 'keep', label: '안 함' },
    { value: 'both', label: '원문과 함께' },
    { value: 'only', label: '번역만' },
  ],
  signIn: '로그인하면 쓸 수 있어요',
} as const;

export const CARD = {
  score: (score: number) => `${Math.round(score)}점`,
  listen: (name: string) => `${name} 들어 보기`,
  nextTrack: '다른 음악',
  better: '더 어울리는 음악 받기',
  unheard: '음악을 들려 드리지 못했어요',
  unfetched: '음악을 받지 못했어요. 다시 해 주세요',
  translate: '번역해서 보기',
  translateAgain: '번역이 안 됐어요. 다시 하기',
} as const;

export const PIECES = {
  title: '묶은 장면 바꾸기',
  change: '구간 바꾸기',
  take: '이 구간으로',
  restore: '다시 넣기',
  close: '닫기',
  overlaps: '다른 장면과 겹쳐요. 겹치지 않는 구간을 골라 주세요',
  noRoom: '다른 장면과 겹치거나 장면이 너무 많아서 넣을 수 없어요',
} as const;
