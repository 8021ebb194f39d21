import { field, items, type MotionRow, row } from '../row.ts';

/**
 * The samples given here repeat the fallback texts that the drawers pass to `k.line(0, ...)`; keep
 * the two equal.
 */
const words = (sample: string) => field('문구', sample);

export const FUN_ROWS: readonly MotionRow[] = [
  row('extrude', '입체 글자', '3d 입체 두꺼운 강조 레알 대박 예능', words('이게 레알?')),
  row('shout', '버럭 외침', '소리 외치기 잠깐 고함 놀람 강조 예능', words('잠깐만!')),
  row('punch', '쾅 내리꽂기', '펀치 핵심 한방 충격 강조 예능', words('이게 핵심!')),
  row('zoom-punch', '확 다가오는 글자', '줌 확대 집중 바로 정답 강조 리액션', words('바로 이거지!')),
  row('echo', '메아리 글자', '잔상 반복 울림 또 다시 예능', words('또 시작이다')),
  row('sweat', '진땀', '땀 당황 난감 긴장 민망 떨림', words('어... 그게')),
  row('whisper', '속삭임', '비밀 조용 쉿 귓속말 속마음', words('쉿, 이건 비밀인데'), field('작은 한마디')),
  row('sparkle', '반짝반짝 글자', '별 빛 예쁨 미모 감탄 블링', words('미모 열일 중')),
  row('glitch', '지지직 글자', '글리치 오류 에러 고장 끊김 노이즈', words('연결 끊김')),
  row('graffiti', '스프레이 글자', '그래피티 낙서 페인트 힙합 거리', words('완전 찐이다')),
  row('wave-text', '물결치는 글자', '웨이브 파도 출렁 신남 기분', words('기분 최고다')),
  row(
    'gold-caption',
    '왕관 쓴 금빛 글자',
    '골드 황금 왕관 우승 주인공 1등 최고',
    words('오늘의 주인공'),
    field('아래 작은 글'),
  ),
  row('karaoke-pop', '톡톡 켜지는 가사', '노래방 가사 노래 음악 낱말 차례', words('이 노래 진짜 미쳤다')),
  row(
    'flap',
    '넘어가는 숫자판',
    '플랩 전광판 공항 숫자 기록 돌파 구독자',
    field('글자', '100만', '12자까지 보여요'),
    field('설명'),
  ),
  row(
    'stack',
    '나눠 가진 막대',
    '비율 비중 점유율 구성 퍼센트 차트 그래프',
    ...items('항목', 5, ['쇼츠 60', '롱폼 25', '라이브 15'], '이름과 숫자: 쇼츠 60'),
  ),
  row(
    'progress',
    '차오르는 진행 막대',
    '진행률 달성 목표 로딩 퍼센트 게이지',
    field('진행률', '80%', '0부터 100까지: 80%'),
    field('설명'),
  ),
  row(
    'news-ticker',
    '흐르는 속보 띠',
    '뉴스 속보 티커 자막 소식 긴급',
    field('머리말', '속보'),
    ...items('소식', 5, ['오늘 밤 깜짝 발표 예정 · 놓치면 후회']),
  ),
  row(
    'comment',
    '댓글 카드',
    '댓글 반응 시청자 후기 리뷰 유튜브 인스타그램 틱톡',
    field('닉네임', '@닉네임'),
    field('댓글 내용', '댓글을 적어요'),
    field('좋아요 수', '1.2천'),
    field('날짜', '3일 전'),
  ),
];
