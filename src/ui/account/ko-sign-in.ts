import { reasonText } from '#ui/kit/words/ko-reasons.ts';

export const FORM = {
  title: '로그인',
  why: '로그인하면 AI 기능을 쓸 수 있어요. 편집과 영상 만들기는 로그인 없이도 돼요.',
  google: 'Google로 계속',
  kakao: '카카오로 계속',
  email: '이메일',
  mailLink: '링크 받기',
  needTerms: '먼저 약관에 동의해 주세요',
  needEmail: '이메일 주소를 적어 주세요',
  inBrowser: '브라우저에서 로그인을 마쳐 주세요',
  inMail: (email: string) => `${email} 메일함에서 로그인 링크를 눌러 주세요`,
  onThisComputer: '메일은 꼭 이 컴퓨터에서 열어 주세요.',
  otherWay: '다시 고르기',
  failed: '로그인하지 못했어요. 인터넷 연결을 확인하고 다시 해 주세요',
  lost: '로그인이 풀렸어요. 다시 로그인해 주세요',
} as const;

export const TERMS = {
  agree: '만 14세 이상이고, 약관과 개인정보 처리방침에 동의해요 (필수)',
  adult: '만 18세 이상이에요 (선택 · AI 기능에 필요해요)',
  terms: '이용약관',
  privacy: '개인정보 처리방침',
  notOpened: '페이지를 열지 못했어요',
  title: '약관에 동의해 주세요',
  text: '계정으로 계속 쓰려면 동의가 필요해요.',
  yes: '동의하고 계속',
  signOut: '이 컴퓨터에서 로그아웃',
  local: '이 컴퓨터에서 받아쓰기',
  failed: '동의를 저장하지 못했어요. 다시 해 주세요',
  unreadable: '계정을 확인하지 못했어요',
  unreadableText: '확인될 때까지 AI 기능과 올리기만 쓸 수 없어요. 편집과 영상 만들기는 그대로 돼요.',
  retry: '다시 해 보기',
  stillUnreadable: '아직 확인되지 않아요. 인터넷 연결을 살펴봐 주세요',
} as const;

export const QUESTIONS = {
  adult: {
    title: '만 18세 이상인가요?',
    text: 'AI 기능은 영상의 소리와 글을 서버로 보내서, 만 18세부터 쓸 수 있어요. 아니라면 받아쓰기는 이 컴퓨터에서 해요.',
    yes: '만 18세 이상이에요',
    no: '아니요',
  },
  sns: {
    title: 'SNS에 연결하기 전에',
    text: '연결하면 채널 정보와 올릴 영상이 서버를 거쳐 그 SNS로 가요. 연결은 언제든 끊을 수 있어요.',
    yes: '동의하고 계속',
    no: '안 할래요',
  },
} as const;

export const OTHER_USER = '다른 계정으로 로그인했어요. 다시 눌러 주세요';
export const REFUSALS: Readonly<Record<string, string>> = {
  terms: '약관에 동의하면 쓸 수 있어요',
  age: '만 18세부터 쓸 수 있어요',
  consent: 'SNS 연결 안내에 동의하면 쓸 수 있어요',
  space: reasonText('space'),
};
