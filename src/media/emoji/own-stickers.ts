/** Makes the application's own moving stickers. Each is rendered at its first use and then kept like a moving emoji. */

export const ANIMATED_STICKERS = [
  { id: 'heart-pop', name: '하트 뿅', words: '하트 사랑 좋아 뿅 heart love' },
  { id: 'heart-beat', name: '두근 하트', words: '하트 두근 설렘 심장 heartbeat' },
  { id: 'exclaim', name: '느낌표', words: '느낌표 놀람 중요 주의 exclamation' },
  { id: 'question', name: '물음표', words: '물음표 궁금 질문 왜 question' },
  { id: 'sweat', name: '땀방울', words: '땀 당황 긴장 식은땀 sweat' },
  { id: 'sparkles', name: '반짝반짝', words: '반짝 빛 별 멋짐 sparkles' },
  { id: 'fire', name: '불꽃', words: '불 불꽃 열정 대박 핫 fire' },
  { id: 'star-spin', name: '빙글 별', words: '별 최고 빙글 star' },
  { id: 'anger', name: '화남 표시', words: '화남 짜증 분노 angry' },
  { id: 'zzz', name: '쿨쿨', words: '잠 졸림 쿨쿨 zzz sleep' },
  { id: 'check', name: '체크', words: '체크 확인 완료 정답 check' },
  { id: 'arrow-down', name: '여기 아래', words: '화살표 아래 여기 클릭 구독 arrow' },
] as const;

export type StickerId = (typeof ANIMATED_STICKERS)[number]['id'];

/** Side length of the square picture, in pixels. */
export const SIZE = 512;
/** The animation lasts one second. */
export const FRAMES = 25;

/** No emoji has a code with this prefix. */
export const stickerCode = (id: string) => `qx-${id}`;

export const stickerIdOf = (code: unknown): StickerId | null =>
  ANIMATED_STICKERS.find(({ id }) => stickerCode(id) === code)?.id ?? null;
