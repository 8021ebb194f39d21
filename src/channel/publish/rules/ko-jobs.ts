/** Explains why a post wasn't published, and what to do next. */
export const REASON_LABELS = {
  maybe: '올라갔을 수 있어요. 플랫폼에서 확인해 주세요',
  network: '연결이 끊겼어요. 다시 올려 주세요',
  reconnect: '계정을 다시 연결해 주세요',
  quota: '오늘 올릴 수 있는 만큼 다 올렸어요. 내일 다시 올려 주세요',
  forbidden: '플랫폼이 받지 않았어요. 계정을 확인해 주세요',
  'too-big': '파일이 너무 커요. 짧게 다시 만들어 주세요',
  format: '플랫폼이 받지 않는 영상이에요. 길이와 크기를 확인해 주세요',
  text: '플랫폼이 받지 않는 글이에요. 제목과 설명을 고쳐 주세요',
  hold: '유튜브 올리기는 준비 중이에요. 직접 올려 주세요',
  'hold-meta': '페이스북 올리기는 준비 중이에요. 직접 올려 주세요',
  'daily-user': '이 계정의 오늘 한도를 다 썼어요. 내일 다시 올려 주세요',
  email: '블루스카이에서 이메일을 확인하고 다시 올려 주세요',
  fetch: '플랫폼이 영상을 받지 못했어요. 다시 올려 주세요',
  processing: '플랫폼이 영상을 처리하지 못했어요. 다시 올려 주세요',
  business: '인스타그램을 프로페셔널 계정으로 바꿔 주세요',
  page: '계정 연결에서 페이스북 페이지를 골라 주세요',
  unsent: '보내지 못했어요. 인터넷 연결과 파일을 확인하고 다시 올려 주세요',
  refused: '서버가 지금은 받지 않아요. 잠시 뒤에 다시 올려 주세요',
  other: '올리지 못했어요. 다시 올려 주세요',
} as const;

export const JOB_LABELS = {
  queued: '올릴 차례를 기다려요',
  uploading: '올리고 있어요',
  done: '올렸어요',
  failed: '올리지 못했어요',
  canceled: '예약을 취소했어요',
  retrying: '다시 해 보고 있어요',
  quota: '오늘 한도가 차서 기다려요',
  preUploaded: '미리 올려 뒀어요',
  direct: '직접 올려요',
  onlyMe: '나만 볼 수 있게 올라갔어요',
  scheduled: (time: string) => `${time}에 올려요`,
  maybeScheduled: '예약됐을 수 있어요. 예약 달력에서 확인해 주세요',
} as const;

/** Explains why an upload wasn't repeated, by the server's code or the core's reason. */
export const REPEAT_REFUSALS: Readonly<Record<string, string>> = {
  maybe_posted: REASON_LABELS.maybe,
  fix_first: '같은 영상은 또 받지 않아요. 고쳐서 새로 올려 주세요',
  wait_day: REASON_LABELS.quota,
  other_file: '파일이 그때와 달라요. 만든 영상에서 새로 올려 주세요',
  file: '파일이 바뀌었거나 없어요. 만든 영상에서 새로 올려 주세요',
  missing: '올린 기록이 없어요. 만든 영상에서 새로 올려 주세요',
  account: '그때 고른 채널이 연결돼 있지 않아요. 만든 영상에서 새로 올려 주세요',
  not_failed: '이미 다시 올리고 있어요',
  too_many: '여러 번 해 봤지만 안 됐어요. 직접 올려 주세요',
  other: '다시 올릴 수 없어요. 직접 올려 주세요',
  state: '지금 상태를 알 수 없어요. 잠시 뒤에 다시 해 주세요',
  'server-unknown': '서버에 닿지 않아 보내지 않았어요. 인터넷 연결을 확인하고 다시 해 주세요',
};

export const POST_STATUS = {
  loading: '확인하고 있어요',
  none: '안 올렸어요',
  unknown: '플랫폼에서 확인해 주세요',
  posted: (name: string) => `${name}에 올렸어요`,
  many: (count: number) => `${count}곳에 올렸어요`,
  part: (all: number, posted: number) => `${all}곳 중 ${posted}곳에 올렸어요`,
  failed: (name: string) => `${name}에 못 올렸어요`,
  going: '올리고 있어요',
  unsure: (count: number) => `${count}곳은 확인해 주세요`,
} as const;
