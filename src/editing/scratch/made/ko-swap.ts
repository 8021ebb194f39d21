import { tooLate } from '#shared/ko-earlier.ts';
import type { NoteKind } from './review-notes.ts';

export const SWAP_TEXTS = {
  scene: (number: number) => `장면 ${number}`,
  ofAll: (count: number) => `모두 ${count}개`,
  follows: '재생 위치를 옮기면 다른 장면을 바꿀 수 있어요',
  loading: '장면을 읽고 있어요',
  unread: '장면을 읽지 못했어요',
  retry: '다시 하기',
  gone: '이제 그림을 바꿀 수 없어요',
  goneWhy: '만들 때 쓴 재료가 이 컴퓨터에 없어요. 자막과 컷은 그대로 고칠 수 있어요',
  noVideo: '영상 장면은 AI 서버가 영상을 만들 수 있을 때만 다시 만들어요',
  noRedraw: '지금은 AI 서버를 쓸 수 없어서 새로 그릴 수 없어요',

  others: '받아 둔 것으로 바꾸기',
  other: (number: number) => `그림 ${number} 넣기`,
  otherVideo: (number: number) => `영상 ${number} 넣기`,
  noOther: '바꿔 넣을 다른 그림이 없어요',
  anew: '새로 만들기',
  draw: '새로 그리기',
  fetch: '그리던 그림 받기',
  video: '영상으로 만들기',
  videoAgain: '영상 다시 만들기',
  fetchVideo: '만들던 영상 받기',
  videoBack: '만들어 둔 영상 넣기',
  lost: tooLate('그리던 그림'),
  say: '말로 부탁하기',
  closeSay: '부탁 닫기',
  wish: '바라는 점',
  pictureHint: '예: 밤 풍경으로, 더 가까이에서',
  videoHint: '예: 천천히 다가가게',

  working: {
    start: '바꿀 준비를 하고 있어요',
    new: '새 그림을 그리고 있어요',
    video: '영상을 만들고 있어요. 몇 분 걸려요',
    bake: '영상에 넣고 있어요',
    save: '저장하고 있어요',
  },
  busy: '장면을 바꾸는 중이에요',
  stop: '멈추기',
  /** The clips of a project share its scenes. */
  done: (number: number, clips: number) =>
    `${clips > 1 ? '모든 클립에서 ' : ''}${number}번째 장면을 바꿨어요`,
  refused: '그사이 영상이 달라져서 넣지 않았어요. 다시 누르면 받아 둔 것으로 바꿔요',

  voiceOld: '목소리는 고치기 전 숫자를 말해요. 영상 없이 만들기에서 이전 대본으로 다시 만들면 새로 읽어요',
  cardsMaking: '글자 카드의 말을 고치고 있어요',
  cardsNew: '글자 카드의 말도 고쳤어요',
  cardsOld: '글자 카드에는 고치기 전 말이 남아 있을 수 있어요',

  review: '다시 볼 장면',
  cutOut: '이 장면은 잘라 내서 클립에 없어요',
};

export const NOTE_TEXTS: Record<NoteKind, string> = {
  length: '영상이 장면보다 짧아요',
  card: '그림 대신 글자 카드가 들어갔어요',
  repeat: '같은 그림이 되풀이돼요',
  tone: '말투가 딱딱해요',
  caption: '자막이 읽기에 빨라요',
};

const NO_SERVER = '서버에 닿지 않아요. 인터넷 연결을 확인하고 다시 해 주세요';

/** Messages by the core's reason for a failure. */
export const SWAP_FAILURES: Readonly<Record<string, string> & { failed: string }> = {
  cancelled: '바꾸기를 멈췄어요',
  unavailable: NO_SERVER,
  canceled: NO_SERVER,
  auth: '로그인하면 새로 만들 수 있어요',
  terms: '약관에 동의하면 새로 만들 수 있어요',
  off: '지금은 AI 서버를 쓸 수 없어요. 잠시 뒤에 다시 해 주세요',
  busy: '다른 일로 바빠요. 잠시 뒤에 다시 해 주세요',
  upstream: 'AI 서버가 만들지 못했어요. 잠시 뒤에 다시 해 주세요',
  blocked: '이 내용으로는 만들 수 없어요. 표현을 바꿔 주세요',
  check: '장면에 맞는 그림이 나오지 않았어요. 다시 그려 주세요',
  fetch: '아직 받지 못했어요. 다시 누르면 만들던 것을 받아요',
  expired: '대본을 쓴 지 7일이 지나서 새로 그릴 수 없어요',
  full: '이 영상에 그릴 수 있는 12장을 다 그렸어요',
  nostart: '이 장면에는 영상을 시작할 그림이 없어요',
  unfit: '이 그림으로는 영상을 만들 수 없어요. 그림을 바꾸고 다시 해 주세요',
  unchecked: '그림을 확인하지 못해서 영상을 만들지 않았어요. 잠시 뒤에 다시 해 주세요',
  material: '영상에 넣을 수 없는 그림이 있어요. 다시 해 주세요',
  missing: '만들 때 쓴 재료가 없어져서 바꿀 수 없어요',
  changed: '장면 길이가 달라져서 바꾸지 않았어요',
  notfound: '만든 것을 찾지 못했어요. 다시 해 주세요',
  space: '디스크가 꽉 찼어요. 자리를 비우고 다시 해 주세요',
  failed: '장면을 바꾸지 못했어요. 다시 해 주세요',
};
