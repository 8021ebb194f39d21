// Lists every external page that a chapter may name. The addresses come from memory and from other people's citations.

interface Source {
  /** Owner and subject of the page in our own words. */
  name: string;
  address: string;
  /** Date as YYYY-MM-DD on which somebody opened the page and compared the chapters with it. Empty before that. */
  date: string;
}

const HELP_PREFIX = 'https://support.google.com/youtube/answer/';

const help = (number: number, subject: string, date = ''): Source => ({
  name: `YouTube 고객센터 — ${subject}`,
  address: `${HELP_PREFIX}${number}?hl=ko`,
  date,
});
const other = (name: string, address: string, date = ''): Source => ({ name, address, date });

export const SOURCES: readonly Source[] = [
  help(10059070, '쇼츠 만들기 시작하기'),
  help(15424877, '3분 쇼츠'),
  help(57404, '동영상 설정 수정'),
  help(2734796, '자막 추가'),
  help(6390658, '해시태그'),
  help(14075157, '쇼츠의 관련 동영상'),
  help(2801973, '스팸 정책'),
  help(16090438, '검색이 작동하는 방식'),
  help(16391400, '제목과 썸네일 A/B 테스트'),
  help(9314355, '도달범위 보고서'),
  help(9313698, '참여도 보고서'),
  help(9314415, '시청 지속 시간 보고서'),
  help(9314416, '시청자층 보고서'),
  help(12942217, '쇼츠 콘텐츠 탭'),
  help(2991785, '참여 수치를 세는 방식'),
  help(9783148, '공정 사용'),
  help(2797370, 'Content ID의 작동 방식'),
  help(6013276, '소유권 주장'),
  help(2902117, '소유권 주장된 콘텐츠 삭제'),
  help(2814000, '저작권 위반 경고'),
  help(2807691, '삭제 요청 철회'),
  help(2797454, '소유권 주장에 대한 이의 제기'),
  help(12104471, '소유권 주장에 대한 항소'),
  help(2807684, '반론 통지'),
  help(2807622, '저작권 삭제 요청'),
  help(2797468, '라이선스 유형'),
  help(3376882, '오디오 보관함'),
  help(1311392, '채널 수익 창출 정책'),
  help(12504220, '쇼츠 수익 창출 정책'),
  other(
    'YouTube 공식 블로그 — 추천 시스템에 대하여, 영문',
    'https://blog.youtube/inside-youtube/on-youtubes-recommendation-system/',
  ),
  other('국가법령정보센터 — 저작권법', 'https://www.law.go.kr/법령/저작권법'),
  other('크리에이티브 커먼즈 — 저작자표시 4.0 국제', 'https://creativecommons.org/licenses/by/4.0/deed.ko'),
  other('한국저작권위원회 — 저작권 상담, 누리집 첫 화면', 'https://www.copyright.or.kr'),
  other('한국저작권위원회 — 분쟁 조정, 누리집 첫 화면', 'https://www.copyright.or.kr'),
  other('TikTok — 지식재산권 정책, 약관 모음', 'https://www.tiktok.com/legal'),
  other('TikTok — 상업용 음악 약관, 약관 모음', 'https://www.tiktok.com/legal'),
  other('Instagram — 음악 사용 안내, 공식 블로그 첫 화면', 'https://about.instagram.com/blog'),
];

export const sourceLine = ({ name, address, date }: Source) =>
  `- [${name}](${address}) · 확인 ${date || '전'}`;
