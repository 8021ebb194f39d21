import { reasonText } from '#ui/kit/ko-reasons.ts';

export const STICKER_TEXTS = {
  search: '스티커와 이모지 찾기',
  searchHint: '하트, 웃음, 화살표…',
  shelf: '종류',
  shelves: { 'built-in': '스티커', '2d': '이모지', '3d': '입체', anim: '움직임' },
  drawn: '글자와 표시',
  moving: '움직이는 스티커',
  favourites: '많이 쓰는 이모지',
  found: '찾은 이모지',
  groups: '이모지 묶음',
  tone: '피부색',
  tones: ['노란색', '하얀 피부', '연한 갈색 피부', '갈색 피부', '진한 갈색 피부', '검은색 피부'],
  otherLook: '넣으면 그림체가 조금 달라요',
  loading: '스티커를 불러오고 있어요',
  notLoaded: '스티커를 불러오지 못했어요',
  nothing: '찾는 스티커가 없어요',
  nothingHint: '다른 말로 찾아 보세요',
  noPictures: '인터넷에 연결돼야 이모지가 보여요',
  again: '다시',
} as const;

const DAMAGED = '이모지가 제대로 오지 않았어요. 잠시 뒤에 다시 해 주세요';
const FAILURES: Record<string, string> = {
  offline: '이모지를 받지 못했어요. 인터넷 연결을 확인해 주세요',
  'bad-image': DAMAGED,
  'too-large': DAMAGED,
  changed: DAMAGED,
  blocked: DAMAGED,
  'convert-failed': '움직이는 그림을 만들지 못했어요. 다시 해 주세요',
  unwritable: '그림을 저장하지 못했어요. 디스크에 빈자리가 있는지 확인해 주세요',
};

export const stickerFailure = (reason = ''): string =>
  reason.startsWith('http-')
    ? '지금은 이 이모지를 받을 수 없어요. 잠시 뒤에 다시 해 주세요'
    : (FAILURES[reason] ?? reasonText(reason));

/** The stickers of our own drawing, by their file's name without its number: a name, and words to find it by. */
export const DRAWN_NAMES: Record<string, readonly [name: string, words: string]> = {
  subscribe: ['구독', '버튼 채널'],
  like: ['좋아요', '버튼 엄지 따봉'],
  bell: ['알림 설정', '버튼 종'],
  comment: ['댓글', '버튼'],
  share: ['공유', '버튼'],
  save: ['저장', '버튼 북마크'],
  'arrow-right': ['오른쪽 화살표', '여기'],
  'arrow-left': ['왼쪽 화살표', '여기'],
  'arrow-up': ['위쪽 화살표', '여기'],
  'arrow-down': ['아래쪽 화살표', '여기'],
  'arrow-curve': ['굽은 화살표', '여기'],
  'arrow-loop': ['빙글 화살표', '여기 손그림'],
  'circle-hand': ['손으로 그린 동그라미', '원 강조 표시'],
  underline: ['밑줄', '강조 표시'],
  highlight: ['형광펜', '강조 표시'],
  frame: ['초점 틀', '네모 테두리 강조'],
  right: ['동그라미', '정답 맞음 원 o'],
  wrong: ['가위표', '엑스 오답 틀림 x'],
  check: ['체크 표시', '확인 완료 정답'],
  'bubble-talk': ['말풍선', '대화'],
  'bubble-yellow': ['노란 말풍선', '대화'],
  'bubble-think': ['생각 말풍선', '구름'],
  'bubble-shout': ['외침 말풍선', '놀람'],
  wow: ['대박', '놀람'],
  gasp: ['헐!', '놀람'],
  laugh: ['ㅋㅋㅋ', '웃음'],
  really: ['실화?', '놀람 진짜'],
  wait: ['잠깐!', '주의'],
  tip: ['꿀팁', '정보'],
  best: ['추천', '최고 베스트'],
  new: ['NEW', '새로 신상'],
  before: ['BEFORE', '비포 전 비교'],
  after: ['AFTER', '애프터 후 비교'],
  versus: ['VS', '대결 비교'],
};
