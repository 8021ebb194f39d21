import { field, items, type MotionField, type MotionRow, row } from '../row.ts';

export const SAMPLE_NAME = '김하늘';
export const SAMPLE_ROLE = '편집자 · 숏폼 크리에이터';
export const SAMPLE_CHANNEL = '하루공방';
export const SAMPLE_HANDLE = '@하늘일기';
export const SAMPLE_ROWS = ['첫째', '둘째', '셋째'];
export const SAMPLE_CHAT = ['친구: 나 오늘 이거 해 봤어', '나: 진짜? 어땠어?', '친구: 대박이야 ㅋㅋ'];
export const SAMPLE_TAGS = ['#자취요리', '#10분레시피', '#혼밥', '#브이로그'];
export const SAMPLE_SPECS = ['무게 1.2킬로', '배터리 18시간', '화면 14인치'];

const NAME = field('이름', SAMPLE_NAME);

const nameTag = (id: string, name: string, keywords: string) =>
  row(id, name, `이름 이름표 소개 인물 출연자 ${keywords}`, NAME, field('하는 일'));

const lowerThird = (id: string, name: string, keywords: string, ...more: MotionField[]) =>
  row(id, name, `이름 소개 직함 인터뷰 하단 자막 ${keywords}`, NAME, field('하는 일', SAMPLE_ROLE), ...more);

export const INFO_ROWS: readonly MotionRow[] = [
  nameTag('name-tag', '기본 이름표', '명찰'),
  nameTag('name-bar', '세로줄 이름표', '막대 깔끔'),
  nameTag('nt-two-line', '두 줄 이름표', '카드'),
  nameTag('nt-underline', '밑줄 이름표', '밑줄 깔끔'),
  nameTag('nt-tab', '탭 달린 이름표', '폴더 꼬리표'),
  nameTag('nt-tail', '말풍선 이름표', '꼬리 가리키기'),
  nameTag('nt-corner', '모서리 깎은 이름표', '띠 스포츠'),
  nameTag('nt-glass', '유리 이름표', '투명 글래스'),
  nameTag('nt-hand', '손글씨 이름표', '낙서 귀여운'),

  lowerThird('lt-clean', '하얀 소개 카드', '깔끔 흰색'),
  lowerThird('lt-bold', '굵은 소개 자막', '검정 강한'),
  lowerThird('lt-color', '색 블록 소개', '컬러 상자'),
  lowerThird('lt-dark', '어두운 소개 카드', '다크 차분'),
  lowerThird('lt-kicker', '머리말 달린 소개', '게스트 초대 손님', field('머리말', '오늘의 게스트')),
  lowerThird('lt-mask', '띠가 지나가는 소개', '와이프 등장'),
  lowerThird('lt-neon', '네온 테두리 소개', '불빛 밤 게임'),
  lowerThird('lt-side', '막대에서 나오는 소개', '세로줄 슬라이드'),
  lowerThird('lt-pill', '알약 모양 소개', '둥근 라이브'),
  lowerThird('lt-stack', '두 칸으로 쌓은 소개', '블록 뉴스'),

  row(
    'key-points',
    '핵심 정리 카드',
    '요점 포인트 목록 리스트',
    field('제목', '핵심 정리'),
    ...items('내용', 5, SAMPLE_ROWS),
  ),
  row(
    'summary-3',
    '세 줄 요약',
    '3줄 정리 결론 번호',
    field('제목', '3줄 요약'),
    ...items('내용', 3, SAMPLE_ROWS),
  ),
  row('toc', '목차 카드', '차례 순서 구성 챕터', field('제목', '목차'), ...items('차례', 5, SAMPLE_ROWS)),
  row('checklist', '체크리스트', '확인 준비물 할 일 점검 목록', ...items('항목', 5, SAMPLE_ROWS)),
  row(
    'location',
    '장소 핀',
    '위치 지도 주소 여행 맛집 어디',
    field('장소', '성수동 골목'),
    field('작은 설명'),
  ),
  row(
    'date',
    '날짜 달력',
    '일정 언제 디데이 기념일',
    field('날짜', '2026. 10. 08', '마지막 숫자가 달력에 보여요'),
    field('작은 설명'),
  ),

  row('question', '질문 카드', '궁금 물음 퀴즈 의견 왜', field('질문', '여러분이라면 어떻게 할까요?')),
  row('tip', '전구 꿀팁', '팁 요령 비법 노하우 아이디어', field('꿀팁', '밥은 식기 전에 얼리면 촉촉해요')),
  row('warning', '주의 카드', '경고 위험 조심 금지', field('주의할 점', '뜨거운 기름에 물 붓지 마세요')),
  row(
    'breaking',
    '속보 카드',
    '뉴스 긴급 단독 소식 헤드라인',
    field('머리말', '속보'),
    field('소식', '서울 첫눈, 예년보다 2주 빨라'),
  ),
  row(
    'step',
    '단계 카드',
    '순서 방법 과정 스텝 먼저',
    field('단계', '1단계', '첫 숫자가 크게 보여요'),
    field('할 일', '재료를 먼저 손질해요'),
  ),
  row(
    'term',
    '용어 풀이',
    '뜻 단어 개념 설명 정의',
    field('용어', '완주율'),
    ...items('풀이', 5, ['영상을 끝까지 본 사람의 비율'], '한 문장으로 이어져요'),
  ),

  row('source', '출처 표시', '자료 근거 조사 인용 참고', field('출처', '2026 숏폼 시청 행태 조사 (n=1,204)')),
  row(
    'footnote',
    '별표 각주',
    '주석 덧붙임 안내 고지 광고',
    field('덧붙일 말', '개인의 경험이며 효과는 다를 수 있어요'),
  ),
  row(
    'quote',
    '인용 카드',
    '명언 따옴표 어록 한마디',
    ...items('줄', 6, ['잘하는 것보다 계속하는 게 어렵다'], '두 줄부터는 마지막 줄이 말한 사람이에요'),
  ),

  row(
    'subscribe',
    '구독 버튼',
    '구독 채널 클릭 유튜브',
    field('버튼 글자', '구독', '누르면 뒤에 "중"이 붙어요'),
  ),
  row(
    'follow',
    '팔로우 카드',
    '팔로우 채널 계정 클릭',
    field('채널 이름', SAMPLE_CHANNEL),
    field('작은 설명'),
  ),
  row('like', '좋아요 버튼', '엄지 추천 따봉 공감', field('버튼 글자', '좋아요')),
  row('bell', '알림 종', '알림 설정 벨 구독', field('버튼 글자', '알림 설정')),
  row(
    'chat',
    '메신저 대화',
    '채팅 톡 문자 메시지 말풍선',
    ...items('말', 6, SAMPLE_CHAT, '이름: 할 말. 내 말은 "나:"로 시작해요. 네 줄까지 보여요'),
  ),

  row(
    'profile-card',
    '프로필 카드',
    '계정 팔로워 팔로우 채널 소개',
    field('계정', `@${SAMPLE_CHANNEL}`),
    field('작은 설명', '팔로워 1.2만'),
    field('버튼 글자', '팔로우'),
  ),
  row(
    'link-card',
    '링크 미리보기',
    '주소 블로그 사이트 영상 추천',
    field('제목', '숏폼 편집 30분 만에 끝내는 법'),
    field('사이트', `${SAMPLE_CHANNEL} 블로그`),
  ),
  row(
    'post-card',
    '소셜 게시물',
    'sns 포스트 피드 글 하트',
    field('계정', SAMPLE_HANDLE),
    field('글', '오늘 처음 숏폼을 만들어 봤는데 생각보다 재밌다'),
    field('좋아요와 공유 수', '♥ 1.2천 💬 ↻ 320', '♥는 저절로 붙고, 💬는 빈칸이 돼요'),
  ),
  row(
    'community-post',
    '커뮤니티 글',
    '게시판 추천 인기글 사연',
    field('게시판', '숏폼 게시판'),
    field('제목', '편집 30분 만에 끝내는 법 공유해요'),
    field('추천 수', '1.4천'),
  ),
  row('hashtag-row', '해시태그', '태그 키워드 샵 주제', ...items('태그', 6, SAMPLE_TAGS)),

  row('live-badge', '라이브 배지', '생방송 실시간 방송 시청자', field('시청자 수', '1,234명 시청 중')),
  row(
    'desktop-notice',
    '컴퓨터 알림',
    '데스크톱 일정 팝업 알림창',
    field('앱 이름', '캘린더'),
    field('알림', '10분 뒤 촬영 시작'),
  ),
  row(
    'phone-notice',
    '휴대폰 알림',
    '문자 메시지 푸시 핸드폰 연락',
    field('앱 이름', '메시지'),
    field('알림', '엄마: 밥은 먹었니?', '보낸 사람: 내용'),
  ),

  row(
    'music-card',
    '음악 재생 카드',
    '노래 플레이어 앨범 배경음악 bgm',
    field('노래 제목', '여름밤의 꿈'),
    field('가수', '새벽 세 시'),
  ),
  row('search-type', '검색창 입력', '검색 찾기 타이핑 검색어', field('검색어', '자취 요리 10분 레시피')),
  row('rec-frame', '카메라 녹화 화면', '촬영 rec 캠코더 뷰파인더 브이로그', field('글자', '촬영 중')),
  row(
    'yt-bar',
    '영상 재생 막대',
    '플레이어 재생바 시간 유튜브',
    field('시간', '1:23 / 3:45', '지금 / 전체: 1:23 / 3:45'),
  ),

  row('specs-list', '사양 목록', '스펙 제품 특징 리뷰 체크', ...items('사양', 6, SAMPLE_SPECS)),
  row(
    'qna-card',
    '질문과 답',
    '문답 큐앤에이 qna 답변 궁금',
    field('질문', '편집은 얼마나 걸려요?'),
    field('답', '처음엔 한 시간, 익숙해지면 20분이면 돼요'),
  ),
  row(
    'memo-card',
    '손글씨 메모',
    '노트 할 일 쪽지 기록',
    field('제목', '오늘 할 일'),
    ...items('메모', 5, ['장보기 운동 30분 편집 마무리'], '한 문장으로 이어져요'),
  ),
];
