// What is said and seen in the pictures of scripts/look-pictures.mjs.

/** For each template, a sample video with a sentence from it, the short's title, and a word to emphasise. */
export const TEMPLATE_SCENES = {
  clean: ['ko-review', '제일 궁금하실 보온부터 볼게요.', ['텀블러 보온력', '11시간 재 봤어요']],
  paper: ['ko-info', '목록을 잘못 적어서 그래요.', ['할 일 목록이', '안 줄어드는 이유']],
  tags: ['ko-review', '책상에 두고 쓰실 분은 사세요.', ['텀블러 3주 후기', '무거운데 좋아요']],
  below: ['ko-talk', '그 대신 손님께 먼저 여쭤봐요.', ['동네 책방이', '2년을 버틴 방법']],
  variety: [
    'ko-review',
    '가방에 넣고 걸으면 어깨가 먼저 알아요.',
    ['이 텀블러', '환불할 뻔했습니다'],
    '어깨가',
  ],
  pop: ['ko-review', '빈 병만 들어도 400그램이 넘거든요.', ['빈 병이', '412그램이라고?']],
  words: ['ko-talk', '하나만 제대로 권하세요.', ['책방이 안 망하는 법', '']],
  comic: ['ko-talk', '아니요, 한 달에요.', ['첫 달 매출이', '4만 2천 원'], '달에요'],
  notes: ['ko-info', '오늘은 딱 세 가지만 바꿔 볼게요.', ['할 일 목록', '이렇게 적으세요']],
  headline: ['ko-review', '이 텀블러, 사실 환불하려고 했어요.', ['환불하려던 텀블러', '지금은 매일 씁니다']],
  news: ['ko-talk', '많이 보여 주려고 하지 마세요.', ['책방 사장이 밝힌 비결', '“많이 안 팝니다”']],
  chalk: ['ko-info', '둘째, 15분 안에 끝나게 자르세요.', ['오늘 배울 것', '15분으로 자르기']],
  film: ['ko-review', '이 정도면 환불 안 하길 잘했죠?', ['그날의 텀블러', '']],
  letter: ['ko-talk', '요즘 뭐가 제일 힘드세요?', ['오늘 만난', '손님께']],
  neon: ['ko-talk', '지난달에 300권 넘게 나갔어요.', ['한 달에 300권', '파는 책방']],
  verse: ['ko-info', '그게 오늘 첫 번째 할 일이에요.', ['하루에 세 개면', '이긴 날이에요']],
};

/** Fits into one line in every font. */
export const CAPTION_TEXT = '이것만 꼭 기억해요';
export const COLOUR_TEXT = '자막 색';
export const TITLE_TEXT = ['면접 떨어지는 이유', '딱 하나예요'];
export const FONT_TEXT = '오늘의 한마디';
