import { field, items, type MotionField, type MotionRow, row } from '../row.ts';

/** Texts that the templates draw for a layer without lines. */
export const SAMPLES = {
  lineChart: ['월간 조회수 추이', '1월 20', '2월 45', '3월 30', '4월 70', '5월 90'],
  area: ['요일별 시청 시간', '월 20', '화 45', '수 35', '목 70', '금 60', '토 90'],
  dualLine: ['올해 20 35 30 55 70', '작년 10 25 40 35 50'],
  dots: ['영상 길이와 조회수', '10 20', '30 45', '50 40', '70 80', '85 60'],
  bars: ['월별 새 구독자', '1월 320', '2월 480', '3월 750', '4월 610'],
  comboChart: ['월별 매출과 성장', '1월 30', '2월 55', '3월 45', '4월 80', '5월 70'],
  hBars: ['지역별 만족도', '서울 92', '부산 74', '대구 58', '광주 41'],
  barRace: ['이번 주 인기 채널', '요리왕 92', '여행러 78', '게임방 64', '공부각 41'],
  stackedBars: ['분기별 수익 구성', '광고 협찬 굿즈', '1분기 20 30 10', '2분기 25 20 25', '3분기 30 35 15'],
  beforeAfter: ['시작 전 40', '석 달 뒤 85'],
  funnel: ['구매까지 가는 길', '방문 1,000', '가입 300', '구매 80'],
  pie: ['시청 기기 비중', '휴대폰 72', '컴퓨터 18', '태블릿 10'],
  rings: ['운동 80', '공부 60', '수면 90'],
  radar: ['맛집 평가', '맛 80', '값 60', '양 90', '분위기 70', '서비스 50'],
  kpiRow: ['조회 12만', '좋아요 8천', '공유 920'],
  stepProgress: ['준비', '촬영', '편집', '업로드'],
  flow: ['아이디어 정리', '촬영하고 편집', '업로드'],
  venn: ['유튜브', '틱톡', '숏폼'],
  timeline: ['2020 첫 영상', '2022 구독자 1만', '2024 첫 협찬', '2026 지금'],
  vs: ['하루 12분', '한 달 6시간'],
  people: '10명 중 7명',
  bigStat: '87%',
  scoreCard: '92 / 100',
  counter: '12,840명',
  scope: '실시간 반응',
  equalizer: '지금 듣는 노래',
  thermo: '32°',
  statPop: '+250%',
  priceTag: '39,000원',
  verdict: '합격',
  rankBadge: '1위',
  wait: '잠깐!',
};

const seriesHint = (sample = '') => `이름과 숫자: ${sample}`;
const severalHint = (form: string, sample = '') => `${form}: ${sample} (쉼표는 숫자를 나눠요)`;

function titled([title, ...samples]: readonly string[], hint = seriesHint(samples[0])): MotionField[] {
  return [field('제목', title), ...items('항목', 5, samples, hint)];
}

/** Fields of a list whose sample has no title. With a title, it takes one more line. */
function untitled(samples: readonly string[]): MotionField[] {
  const fields = items('항목', samples.length + 1, samples, seriesHint(samples[0]));
  return fields.with(-1, { ...fields.at(-1)!, hint: '첫 줄에 숫자 없이 제목을 적었을 때만 보여요' });
}

const captioned = (label: string, sample: string, hint?: string) => [
  field(label, sample, hint),
  field('설명'),
];
const percent = (sample: string) => captioned('비율', sample, `0부터 100까지: ${sample}`);
const named = (labels: readonly string[], samples: readonly string[], hint?: string) =>
  labels.map((label, index) => field(label, samples[index], hint));

export const DATA_ROWS: readonly MotionRow[] = [
  row(
    'counter',
    '올라가는 숫자 카드',
    '카운터 숫자 집계 구독자 조회수 인원 돌파',
    ...captioned('숫자', SAMPLES.counter),
  ),
  row('donut', '도넛 그래프', '원형 비율 퍼센트 설문 통계 차트', ...percent('73%')),
  row('bars', '세로 막대 그래프', '막대 비교 월별 증가 통계 차트', ...titled(SAMPLES.bars)),
  row('line-chart', '꺾은선 그래프', '선 추이 변화 성장 상승 통계 차트', ...titled(SAMPLES.lineChart)),
  row('funnel', '좁아지는 깔때기', '퍼널 전환율 단계 구매 이탈 차트 그래프', ...titled(SAMPLES.funnel)),
  row('flow', '화살표 순서도', '흐름 과정 절차 순서 단계 방법', ...items('단계', 5, SAMPLES.flow)),
  row(
    'venn',
    '겹치는 두 원',
    '벤 다이어그램 교집합 공통점 비교',
    ...named(['왼쪽', '오른쪽', '겹치는 곳'], SAMPLES.venn),
  ),
  row(
    'timeline',
    '세로 연표',
    '타임라인 연혁 역사 연도 일정 시간',
    ...items('사건', 5, SAMPLES.timeline, '때와 내용: 2020 첫 영상'),
  ),
  row('vs', '맞붙는 두 카드', 'vs 대결 비교 차이 선택 승부', ...named(['왼쪽', '오른쪽'], SAMPLES.vs)),
  row('circle', '손그림 동그라미', '원 표시 강조 여기 주목 펜'),
  row('underline', '손그림 밑줄', '줄 긋기 표시 강조 중요 펜'),
  row('arrow', '손그림 화살표', '가리키기 방향 표시 강조 여기 펜'),
  row('box-mark', '손그림 네모', '상자 박스 테두리 표시 강조 펜'),
  row('magnifier', '돋보기', '확대 자세히 찾기 살펴보기 강조'),
  row('stamp-o', '빨간 O 도장', '동그라미 정답 맞음 성공 스탬프 퀴즈'),
  row('stamp-x', '파란 X 도장', '엑스 오답 틀림 금지 스탬프 퀴즈'),
  row('wait', '노란 잠깐 표지', '잠깐 멈춤 주의 주목 폭발 강조', field('문구', SAMPLES.wait)),
  row('stat-pop', '빛나는 큰 숫자', '수치 증가 성장 퍼센트 기록 강조', ...captioned('숫자', SAMPLES.statPop)),
  row(
    'step-progress',
    '가로 단계 표시',
    '진행 과정 순서 스텝 체크 현재',
    ...items('단계', 5, SAMPLES.stepProgress),
  ),
  row(
    'equalizer',
    '춤추는 음악 막대',
    '이퀄라이저 노래 소리 재생 배경음악',
    field('제목', SAMPLES.equalizer),
  ),
  row(
    'thermo',
    '온도계',
    '기온 날씨 더위 추위 폭염 한파',
    ...captioned('온도', SAMPLES.thermo, '숫자와 °: 32°'),
  ),
  row(
    'price-tag',
    '가격과 할인율',
    '가격표 할인 세일 특가 금액 쇼핑',
    field('가격', SAMPLES.priceTag),
    field('원래 가격', '', '더 비싸면 할인율이 붙어요'),
  ),
  row('verdict', '판정 도장', '합격 불합격 통과 탈락 결과 스탬프', ...captioned('판정', SAMPLES.verdict)),
  row('big-stat', '큰 숫자와 막대', '수치 달성률 퍼센트 통계 지표', ...captioned('숫자', SAMPLES.bigStat)),
  row('bar-race', '순위 막대 그래프', '랭킹 순위 인기 메달 경쟁 차트', ...titled(SAMPLES.barRace)),
  row('combo-chart', '막대와 선 그래프', '혼합 매출 성장 추이 통계 차트', ...titled(SAMPLES.comboChart)),
  row(
    'dual-line',
    '두 줄 비교 그래프',
    '꺾은선 추이 올해 작년 통계 차트',
    ...named(['첫째 선', '둘째 선'], SAMPLES.dualLine, severalHint('이름과 숫자들', '올해 20 35 30')),
  ),
  row('pie', '원그래프', '파이 비중 점유율 구성 비율 차트', ...titled(SAMPLES.pie)),
  row('half-donut', '반원 그래프', '비율 퍼센트 달성 지지율 차트', ...percent('64%')),
  row(
    'gauge',
    '바늘 계기판',
    '게이지 속도 위험도 지수 점수 차트',
    ...captioned('값', '75', '0부터 100까지: 75'),
  ),
  row('rings', '겹겹이 고리 그래프', '링 목표 달성 운동 습관 차트', ...untitled(SAMPLES.rings)),
  row('h-bars', '가로 막대 그래프', '막대 비교 만족도 설문 통계 차트', ...titled(SAMPLES.hBars)),
  row(
    'stacked-bars',
    '쌓은 막대 그래프',
    '누적 구성 합계 분기 통계 차트',
    field('제목', SAMPLES.stackedBars[0]),
    field('조각 이름', SAMPLES.stackedBars[1], '띄어서 4개까지'),
    ...items('막대', 4, SAMPLES.stackedBars.slice(2), severalHint('이름과 숫자들', '1분기 20 30 10')),
  ),
  row('area', '물결 면적 그래프', '영역 곡선 추이 흐름 통계 차트', ...titled(SAMPLES.area)),
  row(
    'dots',
    '점 분포 그래프',
    '산점도 상관 관계 추세 통계 차트',
    ...titled(SAMPLES.dots, severalHint('가로 값과 세로 값', '10 20')),
  ),
  row('radar', '거미줄 그래프', '레이더 방사형 능력치 평가 육각형 차트', ...titled(SAMPLES.radar)),
  row('waffle', '백 칸 그래프', '와플 격자 비율 퍼센트 통계 차트', ...percent('37%')),
  row(
    'people',
    '열 명 중 몇 명',
    '사람 인원 비율 설문 통계 그래프',
    ...captioned('문구', SAMPLES.people, '전체와 그중 몇: 10명 중 7명'),
  ),
  row(
    'before-after',
    '전후 비교 그래프',
    '비포 애프터 변화 증가 감소 효과 차트',
    ...untitled(SAMPLES.beforeAfter),
  ),
  row('rank-badge', '금메달', '순위 1위 1등 우승 랭킹 배지', ...captioned('순위', SAMPLES.rankBadge)),
  row(
    'score-card',
    '점수 카드',
    '별점 평점 만점 평가 리뷰 성적 rating star',
    ...captioned('점수', SAMPLES.scoreCard, '점수 / 만점: 92 / 100'),
  ),
  row('scope', '심장 박동 모니터', '심전도 맥박 파형 실시간 긴장', field('제목', SAMPLES.scope)),
  row(
    'kpi-row',
    '나란한 핵심 숫자',
    '지표 성과 조회수 요약 실적 통계',
    ...items('항목', 4, SAMPLES.kpiRow, '이름과 값: 조회 12만'),
  ),
];
