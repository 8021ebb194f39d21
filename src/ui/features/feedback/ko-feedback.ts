import { FEEDBACK_TEXT_MAX, FEEDBACK_TEXT_MIN } from '#diagnostics/feedback/formats.ts';

export const FEEDBACK = {
  title: '문의·의견',
  open: '문의·의견 보내기',
  kind: '종류',
  text: '내용',
  placeholders: {
    problem: '무엇을 하다가 어떻게 안 됐는지 적어 주세요',
    idea: '있었으면 하는 것을 적어 주세요',
    question: '궁금한 것을 적어 주세요',
  },
  length: `${FEEDBACK_TEXT_MIN}자에서 ${FEEDBACK_TEXT_MAX}자 사이로 적어 주세요`,
  diag: '진단 기록 함께 보내기',
  diagNote: '파일 이름, 주소, 이메일은 지우고 보내요',
  showDiag: (lines: number) => `보낼 ${lines}줄 보기`,
  hideDiag: '접기',
  votes: (count: number) => `가이드 평가 ${count}개 함께 보내기`,
  send: '보내기',
  mail: '메일로 쓰기',
  sent: '보냈어요. 고마워요',
  sentInquiry: '보냈어요. 답변은 「설정」에서 볼 수 있어요',
  mailOpened: '메일 앱을 열었어요.',
  noDiagInMail: '메일에는 진단 기록이 들어가지 않아요.',
  orMail: '메일로 보내도 돼요.',
  cannotSend: '지금은 앱에서 바로 보낼 수 없어요. 진단 기록을 복사해 전해 주세요.',
} as const;

export const FEEDBACK_REASONS: Readonly<Record<string, string>> = {
  invalid: '보낼 수 없는 글자가 있거나 길이가 맞지 않아요.',
  busy: '앞의 글을 아직 보내고 있어요.',
  unavailable: '서버에 닿지 못했어요. 잠시 뒤에 다시 보내 주세요.',
  'diag-expired': '진단 기록을 다시 켜 주세요.',
  limit: '오늘은 많이 보냈어요. 나중에 다시 보내 주세요.',
  'no-mail': '지금은 메일 주소를 알 수 없어요.',
  'not-found': '이 문의를 찾을 수 없어요.',
  'not-ready': '문의는 아직 준비 중이에요.',
  failed: '보내지 못했어요. 다시 보내 주세요.',
};

export const DIAG_COPY = {
  copy: '진단 기록 복사',
  copied: (lines: number) => (lines > 0 ? `${lines}줄을 복사했어요` : '아직 기록이 없어요'),
  failed: '복사하지 못했어요',
} as const;

export const INQUIRY = {
  title: '내 문의',
  statuses: { unread: '새 답변', open: '기다리는 중', answered: '답변 완료', closed: '끝남' },
  hint: '지금은 이 컴퓨터에서만 보여요.',
  hintBold: '로그인하면 어디서나 볼 수 있어요.',
  login: '로그인',
  hide: '안내 닫기',
  loading: '불러오고 있어요',
  loadFailed: '문의를 불러오지 못했어요',
  retry: '다시 불러오기',
  empty: '아직 보낸 문의가 없어요',
  answered: '문의에 답변이 왔어요',
  view: '보기',
  close: '닫기',
  authors: { user: '나', staff: '운영팀' },
  withDiag: '진단 기록 포함',
  reply: '답장',
  replyPlaceholder: '더 전할 말을 적어 주세요',
  replyLength: `${FEEDBACK_TEXT_MAX}자 안으로 적어 주세요`,
  reopened: '문의를 다시 열었어요',
  today: '오늘',
} as const;

export const START_NOTES = {
  closed: '지난번에 앱이 갑자기 닫혔어요',
  erred: '지난번에 앱에서 오류가 났어요',
  only: '알릴 때는 시각과 종류, 버전만 보내요',
  report: '알리기',
  reported: '알려 주셔서 고마워요',
  'both-have-data': '예전 버전의 데이터 폴더가 따로 남아 있어요',
  openOld: '예전 폴더 열기',
  notOpened: '폴더를 열지 못했어요',
  relogin: '데이터 폴더가 옮겨져서 한 번 더 로그인해야 해요',
  close: '닫기',
} as const;
