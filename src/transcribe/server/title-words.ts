// Word lists for deciding whether a word in a video's title is a name. All words are looked up in lower case.

const wordSet = (...lines: string[]): ReadonlySet<string> =>
  new Set(lines.flatMap((line) => line.split(' ')));

/** Words that occur in titles and file names without naming anything. */
export const TITLE_STOP_WORDS = wordSet(
  // Kinds of videos.
  '영상 동영상 비디오 클립 쇼츠 숏츠 숏폼 롱폼 릴스 브이로그 일상 리뷰 후기 먹방 쿡방 요리 레시피 언박싱 하울 튜토리얼',
  '강의 강좌 강연 특강 세미나 설교 예배 인터뷰 토크 토크쇼 대담 대화 뉴스 속보 방송 생방송 라이브 스트리밍 중계 예고편',
  '티저 하이라이트 다시보기 풀버전 몰아보기 모음 모음집 요약 정리 해설 설명 소개 안내 공지 이벤트 챌린지 브리핑 발표',
  '팟캐스트 라디오 다큐 다큐멘터리 드라마 영화 예능 애니 애니메이션 음악 노래 커버 연주 공연 콘서트 뮤직비디오 뮤비',
  '게임 플레이 공략 여행 여행기 운동 공부 루틴 꿀팁 비법 방법 이유 비교 추천 순위 총정리 분석 반응 리액션 몰카 실험',
  // Words with which titles promise something.
  '오늘 어제 내일 이번 지난 다음 최신 최고 최초 최저 최대 최악 역대급 충격 긴급 단독 공개 최초공개 드디어 결국 진짜',
  '정말 완전 완벽 무조건 절대 제발 그냥 바로 지금 이제 다시 함께 같이 혼자 우리 여러분 구독 좋아요 알림 댓글 링크',
  '사람 친구 가족 모두 전부 이거 그거 저거 이것 그것 저것 여기 거기 저기 무엇 어떻게 왜냐면 그리고 그래서 하지만',
  '그런데 위한 대한 있는 없는 하는 되는 좋은 나쁜 쉬운 어려운 새로운 가장 너무 매우 아주 조금 많이 제대로 솔직',
  '솔직히 솔직한 시간 하루 매일 아침 점심 저녁 주말 평일 올해 작년 내년 시작 마지막 처음 끝판왕 문제 정답 질문 답변',
  // Words that cameras, phones, messengers, recorders and people put into file names.
  '녹화 녹화본 화면 화면녹화 화면기록 녹음 녹음파일 음성 파일 폴더 사진 이미지 촬영 촬영본 원본 사본 복사본 편집 편집본',
  '수정 수정본 최종 최종본 완성 완성본 초안 버전 제목 무제 제목없음 자막 무자막 프로젝트 테스트 샘플 임시 카톡 카카오톡',
  '다운로드 업로드 시즌 에피소드 회차 파트 전체 전편 상편 중편 하편',
  'video videos movie film clip clips short shorts reel reels vlog review reviews mukbang unboxing haul tutorial lecture',
  'class lesson seminar sermon worship interview talk talks news live stream streaming broadcast trailer teaser highlight',
  'highlights podcast radio documentary drama music song cover playlist concert official game gameplay challenge reaction',
  'recipe cooking travel trip workout study routine tips guide how why what when where who which best top full new episode',
  'season part chapter series intro outro the and for with from this that these those your you our his her its are was not',
  'all day today daily life subscribe like link sub eng kor',
  'img image images dsc dscn dscf dcim mvi mov mp4 pxl vid gopr photo photos pic picture screen screenshot screencast',
  'recording record recorded recorder capture captured untitled title file files folder project render rendered export',
  'exported output final draft copy edit edited version ver rev revision raw original test sample temp tmp backup audio',
  'voice sound track sequence timeline proxy download downloads upload kakaotalk kakao telegram whatsapp instagram tiktok',
  'youtube zoom meeting obs bandicam',
);

/** Makers, product lines and kinds of products. A letter with a digit beside one of them is a model name. */
export const TITLE_MODEL_CONTEXT = wordSet(
  '소니 캐논 니콘 후지필름 파나소닉 라이카 올림푸스 시그마 고프로 미러리스 캠코더 렌즈 루믹스',
  'sony canon nikon fujifilm panasonic leica olympus sigma gopro dji lumix camera mirrorless dslr lens',
  '현대차 기아 제네시스 쌍용 르노 쉐보레 아우디 벤츠 볼보 테슬라 포르쉐 렉서스 도요타 토요타 혼다 닛산 푸조 폭스바겐',
  '자동차 신차 중고차 전기차 세단 시승 시승기',
  'kia hyundai genesis renault chevrolet audi bmw benz mercedes volvo tesla porsche lexus toyota honda nissan peugeot',
  'volkswagen car cars sedan suv',
  '삼성 엘지 애플 샤오미 화웨이 모토로라 픽셀 스마트폰 휴대폰 핸드폰 태블릿 노트북 모니터 이어폰 헤드폰 스피커 키보드',
  'samsung lg apple xiaomi huawei motorola pixel galaxy smartphone phone tablet laptop notebook monitor earbuds',
  'headphones speaker keyboard 맥북 아이패드 macbook ipad',
);

/** After one of these words, a letter with a digit is a file's number and no model name. */
export const TITLE_MODEL_LEAD = wordSet(
  '영상 동영상 비디오 클립 녹화 녹화본 파일 프로젝트 편집 편집본 최종 최종본 수정 수정본 원본 사본 버전 판',
  'video vid movie clip img image file project record recording render output export test sample draft copy final',
  'edit edited ver version rev cut take',
);

/** Before one of these words, a letter with a digit is a paper size, a floor, a gate, a grade or a quarter. */
export const TITLE_SHORT_MODEL_NOT_NEXT = wordSet(
  '용지 종이 노트 사이즈 크기 규격 출력 인쇄 프린트 층 출구 게이트 구역 주차장 매장 실적 매출 분기 반기 전망 등급 레벨',
  '문제 비자 석 호선 라인 paper size print floor gate exit level grade earnings revenue quarter',
);

/** Periods of a year. */
export const TITLE_SHORT_MODEL_PERIOD = wordSet('q1 q2 q3 q4 h1 h2');

/** Endings of Korean verbs and adjectives. */
export const TITLE_PREDICATE_END: readonly string[] = [
  ...[
    '세요',
    '어요',
    '아요',
    '여요',
    '해요',
    '에요',
    '예요',
    '네요',
    '나요',
    '까요',
    '지요',
    '니다',
    '는지',
    '을까',
  ],
  ...[
    '일까',
    '는가',
    '인가',
    '한다',
    '된다',
    '했다',
    '였다',
    '었다',
    '았다',
    '했던',
    '하던',
    '해서',
    '하고',
    '하면',
  ],
  ...[
    '해도',
    '해야',
    '했어',
    '됐어',
    '봐요',
    '줘요',
    '죠',
    '쳤다',
    '겠다',
    '봐야',
    '가야',
    '모르면',
    '알면',
    '보면',
  ],
  ...['으면', '냐고', '라고', '래요', '대요'],
];
