// Word lists and sentences for generated viewer comments.

export const COMMENT_TONES = ['empathy', 'fun', 'surprise', 'question', 'thanks'] as const;
export type CommentTone = (typeof COMMENT_TONES)[number];

/** "{}" stands for a keyword. "{이/가}" adds the particle that fits it: the first form follows a final consonant. */
export const COMMENT_LINES: Record<CommentTone, readonly string[]> = {
  empathy: [
    '{} 얘기 완전 공감해요',
    '이거 완전 제 얘기네요',
    '저도 {} 때문에 고민 많았어요',
    '고개 끄덕이면서 봤어요',
    '{} 부분에서 찔렸어요',
    '나만 그런 게 아니었구나',
    '역시 {이/가} 중요하네요',
    '맞는 말만 하시네요',
    '요즘 딱 {} 생각하고 있었는데',
    '오늘 꼭 필요한 말이었어요',
  ],
  fun: [
    '{}에서 빵 터짐 ㅋㅋㅋ',
    '아 진짜 ㅋㅋㅋㅋㅋ',
    '{} 얘기할 때 표정 봐 ㅋㅋ',
    '벌써 다섯 번째 보는 중',
    '{}에 이렇게 진심이라니 ㅋㅋ',
    '지하철에서 웃음 참느라 혼남',
    '오늘부터 {}만 생각날 듯 ㅋㅋ',
    '알고리즘아 고맙다',
    '친구한테 바로 보냈음 ㅋㅋ',
  ],
  surprise: [
    '{이/가} 이 정도일 줄은 몰랐어요',
    '와 이걸 이제 알았네',
    '{} 얘기 듣고 소름 돋았어요',
    '끝까지 보길 잘했다',
    '{을/를} 다시 보게 되네요',
    '헐 진짜요?',
    '{}에 이런 면이 있었다니',
    '생각도 못 했어요',
    '보다가 입이 안 다물어짐',
  ],
  question: [
    '{} 더 자세히 알려 주세요',
    '다음 편은 언제 올라와요?',
    '{은/는} 어디서부터 보면 될까요?',
    '전체 영상은 어디서 봐요?',
    '{} 편도 따로 만들어 주실 수 있나요?',
    '그래서 그다음은요?',
    '다들 {} 어떻게 생각하세요?',
    '처음이어도 괜찮을까요?',
    '뒷이야기가 너무 궁금해요',
  ],
  thanks: [
    '{} 설명이 귀에 쏙쏙 들어와요',
    '저장해 두고 또 볼게요',
    '덕분에 {을/를} 제대로 알았어요',
    '좋은 영상 고마워요',
    '{} 정리 깔끔하네요',
    '바로 구독했어요',
    '{} 얘기 메모해 갑니다',
    '늘 응원하고 있어요',
    '짧은데 알차네요',
  ],
};

export const NICKNAMES = (
  '말랑복숭아 새벽세시 퇴근요정 감자도리야 구름한스푼 오늘도맑음 집순이일기 초코우유러버 느린거북 산책하는곰 ' +
  '민트별 귤까는고양이 주말만기다려 달빛책방 호두과자 라떼한잔 바람따라 소소한하루 밤톨이 노을맛집 졸린펭귄 봄날의빵'
)
  .split(' ')
  .map((name) => `@${name}`);

/** Words that can't be the subject of a comment, also after their particle is removed. */
export const STOP_WORDS: ReadonlySet<string> = new Set(
  (
    '이거 그거 저거 이것 그것 저것 이게 그게 저게 이건 그건 여기 거기 저기 우리 저희 제가 내가 나는 저는 너희 여러분 자기 당신 ' +
    '혼자 서로 스스로 각자 모두 전부 자신 본인 누군가 무언가 뭔가 어딘가 언젠가 그때 이때 그날 이날 그분 이분 나머지 매일 ' +
    // Verbs whose ending looks like a particle: 서두를, 머무를.
    '서두 머무 저지 문지 앞지 거스 추스 아우 타이 ' +
    '오늘 어제 내일 지금 이제 아까 요즘 다음 처음 마지막 이번 나중 동안 하나 가지 번째 정도 경우 때문 부분 대로 만큼 자체 ' +
    '그리고 그래서 그런데 근데 하지만 그러면 그러니까 그래도 왜냐하면 그럼 또는 이런 그런 저런 어떤 무슨 모든 다른 이렇게 그렇게 ' +
    '진짜 정말 너무 아주 매우 그냥 약간 조금 많이 가장 제일 바로 다시 먼저 계속 항상 절대 사실 일단 혹시 역시 완전 훨씬 같이 함께 ' +
    '무엇 어디 언제 누구 얼마 생각 얘기 이야기 사람 영상 클립 쇼츠 구독 좋아요 이유 방법 the and this that with you for'
  ).split(' '),
);
