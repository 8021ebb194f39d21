import { reasonText } from '#ui/kit/words/ko-reasons.ts';

export const KIND_NAMES = { photo: '사진', video: '영상', gif: 'GIF' } as const;

export const STOCK = {
  kind: '종류',
  source: '가져올 곳',
  search: '무료 소재 찾기',
  searchHint: '찾을 말 (영어가 더 잘 찾아져요)',
  recent: '최근에 찾은 말',
  where: { here: '지금 컷', title: '제목', clip: '이 클립' },
  cut: (number: number) => `${number}번 컷`,
  popular: '요즘 많이 쓰는 소재',
  results: '찾은 소재',
  suggested: (words: string) => `이 클립에 어울리는 「${words}」`,
  searching: '찾고 있어요',
  tooShort: '두 글자부터 60자까지 적어 주세요',
  empty: '찾은 것이 없어요',
  emptyNext: '다른 말이나 다른 곳에서 찾아 보세요',
  stale: '조금 전에 찾아 둔 결과예요',
  more: '더 보기',
  retry: '다시 찾기',
  add: (kind: string, author: string) => `${author}의 ${kind} 넣기`,
  credit: '만든 사람의 페이지 열기',
  unopened: '페이지를 열지 못했어요',
  fetching: '가져오고 있어요',
  stop: '멈추기',
  added: (credit: string) => `넣었어요 · ${credit}`,
  shelved: '가져온 소재를 보관함에 담았어요',
} as const;

const SEARCH_FAILURES: Record<string, string> = {
  off: '지금은 이곳에서 찾을 수 없어요',
  auth: '로그인하면 찾을 수 있어요',
  limit: '너무 자주 찾았어요. 잠시 뒤에 다시 해 주세요',
  invalid: '다른 말로 찾아 보세요',
};
export const searchFailure = (reason = '') =>
  SEARCH_FAILURES[reason] ?? '찾지 못했어요. 연결을 확인하고 다시 해 주세요';

const FETCH_FAILURES: Record<string, string> = {
  busy: '다른 소재를 가져오고 있어요. 끝나면 눌러 주세요',
  unknown: '다시 찾은 뒤에 눌러 주세요',
  host: '믿을 수 없는 주소라서 가져오지 않았어요. 다른 것을 골라 주세요',
  'too-large': '파일이 너무 커요. 다른 것을 골라 주세요',
  canceled: '가져오기를 멈췄어요',
  space: reasonText('space'),
};
export const fetchFailure = (reason = '') => FETCH_FAILURES[reason] ?? '가져오지 못했어요. 다시 해 주세요';

export const FILL = {
  section: '대본에 맞는 무료 소재',
  name: '알아서 채우기',
  help: '대본에 나온 것에 맞는 영상과 사진을 찾아 넣어요',
  step: (done: number, count: number) => `채우고 있어요 (${done}/${count})`,
  none: '소재를 넣을 만한 곳을 찾지 못했어요',
  changed: '그사이 클립이 바뀌어서 넣지 않았어요. 가져온 것은 보관함에 있어요',
  failed: '소재를 가져오지 못했어요. 다시 해 주세요',
  done: (count: number) => `${count}곳에 소재를 넣었어요`,
} as const;

export const BY_WORDS = {
  noStock: (hasAi: boolean) =>
    `지금은 사진을 찾아올 수 없어요${hasAi ? '. AI 탭에서 그림을 만들 수 있어요' : ''}`,
  none: (subject: string) => `‘${subject}’ 사진을 찾지 못했어요`,
  done: (subject: string) => `‘${subject}’ 사진을 넣었어요`,
} as const;
