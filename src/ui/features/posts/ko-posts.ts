export const HAND = {
  label: '직접 올리기',
  armed: '예약 취소하고 직접 올리기',
  help: '글을 복사하고, 파일과 올리는 페이지를 열어요',
  copied: '글을 복사했어요. 열린 페이지에 붙여 넣어 주세요',
  notCopied: '올리는 페이지를 열었어요. 글은 직접 적어 주세요',
  started: '이미 올라가고 있어서 취소할 수 없어요',
  failed: '예약을 취소하지 못했어요. 인터넷 연결을 확인하고 다시 해 주세요',
} as const;

export const CANCEL = {
  label: '예약 취소',
  armed: '정말 취소',
  done: '예약을 취소했어요. 이 영상은 올라가지 않아요',
  tooLate: '곧 올라가거나 이미 올라가서 취소할 수 없어요',
  failed: '취소하지 못했어요. 인터넷 연결을 확인하고 다시 해 주세요',
} as const;

export const POSTS = {
  earlierFilm: '고치기 전 영상이에요',
  oldText: '글에 고치기 전 숫자가 있어요',
  again: '다시 올리기',
  now: '지금 올리기',
  sendingOther: '보내고 있는 영상이 끝나면 할 수 있어요',
  open: '보러 가기',
  notOpened: '페이지를 열지 못했어요. 기본 브라우저를 확인해 주세요',
  retry: '다시 해 보기',
  signIn: '로그인',
  signedOut: '로그인하면 쓸 수 있어요',
  signedOutNext: '올리는 계정과 예약은 로그인한 계정에 보관해요',
  offline: '서버에 닿지 않아요',
  offlineNext: '인터넷 연결을 확인하고 다시 해 주세요',
  ledgerBroken: '올린 기록을 읽을 수 없어요. 이미 올린 영상인지 플랫폼에서 확인해 주세요',
  ledgerUnsaved: '올린 기록을 저장하지 못했어요. 앱을 닫기 전에 디스크의 빈 자리를 만들어 주세요',
  platform: '플랫폼',
  allPlatforms: '모든 플랫폼',
  state: '올린 상태',
  buckets: { all: '전체', none: '안 올림', scheduled: '예약', posted: '올림', check: '확인 필요' },
  noMatch: '여기에 맞는 영상이 없어요',
} as const;
