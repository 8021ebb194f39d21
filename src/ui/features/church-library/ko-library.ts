import {
  LIBRARY_MAX_SECONDS,
  LIBRARY_TITLE_MAX,
  type LibraryProgress,
  type LibraryRow,
  TAIL_SECONDS,
} from '#church/library/requests.ts';
import { reasonText } from '#ui/kit/words/ko-reasons.ts';

const MOST_MINUTES = LIBRARY_MAX_SECONDS / 60;

export const SEASONS: Record<LibraryRow['season'], string> = {
  advent: '대림절',
  christmas: '성탄절',
  lent: '사순절',
  easter: '부활절',
  harvest: '추수감사절',
  yearend: '송구영신',
  other: '그 밖의 때',
};

export const SLOTS: Record<LibraryRow['slot'], string> = {
  intro: '예배 시작',
  'before-sermon': '설교 전',
  'before-offering': '헌금 전',
  other: '그 밖의 순서',
};

export const ASPECTS: Record<LibraryRow['aspect'], string> = { '16:9': '가로', '9:16': '세로' };

export const SHELF = {
  title: '영상 자료실',
  hint: '절기와 예배 순서에 맞는 영상을 받아 그대로 틀거나, 끝에 우리 교회 이름을 넣어요',
  season: '절기',
  slot: '예배 순서',
  allSeasons: '전체',
  allSlots: '모든 순서',
  reload: '목록 새로 고침',
  retry: '다시 불러오기',
  loading: '영상 목록을 불러오고 있어요',
  empty: '아직 올라온 영상이 없어요',
  emptyHint: '새 영상이 올라오면 여기에 보여요',
  noMatch: '이 절기와 순서에 맞는 영상이 없어요',
  showAll: '모든 영상 보기',
  preview: (title: string) => `${title} 미리보기`,
  previewFailed: '미리보기를 불러오지 못했어요. 인터넷 연결을 확인하고 다시 눌러 주세요',
  plain: '그대로 받기',
  named: '교회 이름 넣기',
  busy: '하던 일이 끝나면 할 수 있어요',
  published: '공개',
  hidden: '숨김',
  publish: (title: string) => `${title} 공개`,
  publishFailed: '공개 여부를 바꾸지 못했어요. 인터넷 연결과 로그인을 확인하고 다시 해 주세요',
  downloads: (count: number) => `${count}번 받음`,
  hasOriginal: '원본 있음',
  cancel: '취소',
} as const;

export const CARD = {
  title: '교회 이름 넣어 받기',
  hint: (title: string) => `「${title}」 끝에 ${TAIL_SECONDS}초 동안 보여요`,
  name: '교회 이름',
  message: '인사말',
  messageExample: '예: 예배에 오신 것을 환영합니다',
  contact: '연락처',
  contactExample: '전화번호나 홈페이지 주소',
  withMark: '마크 넣기',
  needsName: '교회 이름을 적어 주세요',
  get: '받기',
} as const;

export const UPLOAD = {
  title: '영상 올리기',
  hint: `${MOST_MINUTES}분까지 올릴 수 있어요. 공개된 영상은 모든 교회가 받을 수 있어요`,
  name: '제목',
  sort: '정렬 번호',
  keepOriginal: '원본 파일도 함께 보관하기',
  needsTitle: `제목을 ${LIBRARY_TITLE_MAX}자 안으로 적어 주세요`,
  pick: '파일 골라 올리기',
} as const;

export const STAGES: Record<LibraryProgress['stage'] | 'pick', string> = {
  download: '받고 있어요',
  tail: '교회 이름을 넣고 있어요',
  pick: '올릴 파일을 골라 주세요',
  encode: '자료실에 맞게 바꾸고 있어요',
  upload: '올리고 있어요',
};

export const JOB = {
  stop: '멈추기',
  saved: (fileName: string) => `저장했어요: ${fileName}`,
  uploaded: (title: string) => `올렸어요: ${title}`,
  reveal: '폴더에서 보기',
  close: '알림 닫기',
} as const;

export const DOWNLOAD_REASONS = {
  cancelled: '멈췄어요. 다시 받으면 받던 데서 이어져요',
  network: '영상을 다 받지 못했어요. 인터넷 연결을 확인하고 다시 받으면 이어서 받아요',
  not_found: '자료실에서 내려간 영상이에요. 목록을 새로 고쳐 주세요',
  card: '교회 이름 화면을 만들지 못했어요. 적은 내용을 확인하거나 그대로 받아 주세요',
  disk: reasonText('space'),
  failed: '영상을 저장하지 못했어요. 저장 폴더를 확인하고 다시 받아 주세요',
} as const;

export const UPLOAD_REASONS = {
  canceled: '올리지 않았어요. 적은 내용은 그대로 있어요',
  not_admin: '관리자만 올릴 수 있어요. 관리자 계정으로 로그인해 주세요',
  'too-long': `${MOST_MINUTES}분이 넘는 영상이에요. 짧게 잘라서 올려 주세요`,
  encode: '영상을 바꾸지 못했어요. 디스크에 자리가 있는지 확인하고, 더 짧은 영상이나 다른 파일로 해 주세요',
  upload: '영상을 올리지 못했어요. 인터넷 연결과 로그인을 확인하고 다시 올려 주세요',
  publish: '자료실에 등록됐는지 확인하지 못했어요. 목록을 새로 고쳐 보고, 없으면 다시 올려 주세요',
} as const;
