import type { RunNowRefusal } from '#channel/drafts/requests.ts';
import type { AddRefusal } from '#channel/watch/requests.ts';
import type { SampleId } from '#projects/sample-list.ts';

export const WATCH = {
  title: '지켜보는 채널',
  lead: '앱이 켜져 있는 동안 3시간마다 살펴보고, 새 영상이 올라오면 알려 드려요.',
  count: (count: number, max: number) => `${count} / ${max}`,
  field: '채널 주소나 @핸들',
  placeholder: '유튜브 채널 주소나 @핸들을 붙여 넣어 주세요',
  // Without a server, a channel can't be found by its handle.
  plainField: '채널 주소나 채널 ID',
  plainPlaceholder: 'youtube.com/channel/UC… 주소나 채널 ID를 붙여 넣어 주세요',
  add: '추가',
  addKnown: (title: string) => `「${title}」 지켜보기`,
  typeFirst: '채널 주소를 먼저 적어 주세요',
  unnamed: '이름을 아직 읽지 못한 채널',
  remove: (title: string) => `${title} 그만 지켜보기`,
  draftSwitch: (title: string) => `${title} 자동 초안`,
  drafts: '자동 초안',
  loading: '채널 목록을 읽고 있어요',
  unread: '채널 목록을 읽지 못했어요',
  unreadNext: '앱의 데이터 폴더를 읽을 수 있는지 보고 다시 해 주세요',
  again: '다시 읽기',
  broken: '채널 목록 파일이 망가져 있었어요. 채널을 다시 추가해 주세요',
  unsaved: '채널 목록을 저장하지 못했어요. 다시 해 주세요',
} as const;

export const ADD_REFUSALS: Readonly<Record<AddRefusal, string>> = {
  invalid: '채널을 알아보지 못했어요. youtube.com/@이름 같은 주소를 넣어 주세요',
  exists: '이미 지켜보고 있는 채널이에요',
  max: '채널은 5개까지 지켜볼 수 있어요. 하나를 빼고 추가해 주세요',
  login: '@핸들로 찾으려면 로그인해 주세요. /channel/UC… 주소는 바로 추가돼요',
  not_found: '그런 채널을 찾지 못했어요. 핸들을 다시 봐 주세요',
  limit: '오늘은 더 찾을 수 없어요. /channel/UC… 주소로 추가해 주세요',
  failed: '채널을 찾지 못했어요. 인터넷 연결을 확인하거나 /channel/UC… 주소로 추가해 주세요',
};

const PLAIN_ONLY =
  '채널을 알아보지 못했어요. @핸들 대신 youtube.com/channel/UC… 주소나 UC로 시작하는 채널 ID를 넣어 주세요';
/** Messages for a build without a server. */
export const PLAIN_REFUSALS: typeof ADD_REFUSALS = {
  ...ADD_REFUSALS,
  invalid: PLAIN_ONLY,
  login: PLAIN_ONLY,
  failed: PLAIN_ONLY,
};

export const DRAFTS = {
  title: '자동 초안',
  lead: '스위치를 켠 채널에 새 영상이 올라오면 클립 3개짜리 초안을 하루 3개까지 만들어 둬요. 앱이 켜져 있을 때만 만들고, 저절로 올리지는 않아요.',
  example: '예시 보기',
  runNow: '최신 영상으로 지금 만들기',
  switchFirst: '먼저 채널의 자동 초안을 켜 주세요',
  queued: '차례에 넣었어요. 다 만들면 알려 드릴게요',
  signedOut: '로그인해야 초안을 만들어요. 그때까지는 새 영상을 알려만 드려요',
  working: '새 영상으로 초안을 만들고 있어요',
  waiting: (count: number) => `${count}개가 차례를 기다려요`,
  log: '만든 기록',
  noRuns: '아직 만든 초안이 없어요',
  unreadRuns: '기록을 읽지 못했어요. 앱을 다시 켜 주세요',
} as const;

export const RUN_REFUSALS: Readonly<Record<RunNowRefusal, string>> = {
  login: '로그인하면 만들 수 있어요',
  consent: '약관 동의와 성인 확인을 마쳐야 만들 수 있어요. 인터넷 연결을 확인하고 다시 눌러 주세요',
  working: '지금 만드는 초안이 끝나면 다시 해 주세요',
  cap: '오늘 초안 3개를 다 만들었어요. 내일 다시 해 주세요',
  waiting: '오늘 만들 영상이 이미 차례를 기다리고 있어요',
  none: DRAFTS.switchFirst,
  feed: '채널의 영상을 읽지 못했어요. 인터넷 연결을 확인하고 다시 해 주세요',
  same: '최신 영상은 이미 초안으로 만들었어요. 홈에서 열어 보세요',
  failed: '차례에 넣지 못했어요. 디스크에 자리가 있는지 보고 다시 해 주세요',
};

export const EXAMPLE = {
  before: '새로 올라온 영상',
  after: '만들어 둔 초안',
  credit: (title: string) => `예시 영상 「${title}」`,
  lines: {
    'ko-review': '리뷰에서는 써 본 소감과 요령이 담긴 대목을 골라, 제목과 자막까지 얹어 둬요.',
    'ko-info': '설명하는 영상에서는 따로 봐도 이해되는 대목을 골라, 제목과 자막까지 얹어 둬요.',
    'ko-talk': '이야기하는 영상에서는 귀가 솔깃한 대목을 골라, 제목과 자막까지 얹어 둬요.',
  } satisfies Record<SampleId, string>,
} as const;
