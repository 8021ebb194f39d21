/**
 * Lists the built-in sound effects. Transitions may only name the ids in this list. Clips may also name effects that an AI
 * made for the user.
 * `scripts/make-sound-effects.mjs` makes the sounds, exactly as long as stated here.
 */

interface SfxEntry {
  id: string;
  label: string;
  category: string;
  seconds: number;
  /** File name in the folder of sound effects. */
  file: string;
}

type Row = readonly [id: string, label: string, seconds: number];

/** The oldest effects. They are WAV files and are listed first. */
const FIRST: readonly (readonly [...Row, category: string])[] = [
  ['whoosh', '슝', 0.5, 'whoosh'],
  ['pop', '뽁', 0.14, 'pop'],
  ['boing', '띠용', 0.65, 'comic'],
  ['ding', '딩', 1.1, 'bell'],
  ['sparkle', '반짝', 0.8, 'magic'],
  ['drum', '두둥', 0.9, 'impact'],
  ['shutter', '찰칵', 0.22, 'camera'],
  ['beep', '삐', 0.55, 'beep'],
  ['notify', '띠링', 0.6, 'ui'],
  ['rise', '두구두구', 0.95, 'tension'],
  ['click', '딸깍', 0.05, 'ui'],
  ['tada', '짠', 1, 'celebrate'],
  ['wrong', '땡', 0.62, 'quiz'],
  ['correct', '딩동', 0.95, 'quiz'],
];

const GROUPS: readonly { id: string; label: string; sounds: readonly Row[] }[] = [
  {
    id: 'whoosh',
    label: '슝·휙',
    sounds: [
      ['swish', '휙', 0.28],
      ['swish-double', '휙휙', 0.5],
      ['whoosh-long', '슝 길게', 1.1],
      ['whoosh-down', '슝↓', 0.5],
      ['whoosh-low', '후웅', 0.6],
      ['whoosh-high', '쉭', 0.3],
      ['swoosh', '슈욱', 0.55],
      ['pass-by', '부웅 지나가기', 1.2],
      ['air-cut', '쌩', 0.25],
      ['flutter', '파다닥', 0.7],
      ['reverse-whoosh', '슝 거꾸로', 0.8],
    ],
  },
  {
    id: 'pop',
    label: '뽁·방울',
    sounds: [
      ['pop-small', '뽁 작게', 0.1],
      ['pop-big', '뻥', 0.22],
      ['bubble', '뽀글', 0.2],
      ['bubbles', '뽀글뽀글', 0.9],
      ['cork', '뽕', 0.3],
      ['bloop', '블룹', 0.25],
      ['pop-up', '뾱↑', 0.14],
      ['pop-down', '뾱↓', 0.14],
      ['pop-chain', '뽁뽁뽁', 0.5],
      ['balloon', '풍선 펑', 0.35],
    ],
  },
  {
    id: 'comic',
    label: '코믹',
    sounds: [
      ['boing-high', '띠용 높게', 0.5],
      ['spring', '스프링', 0.9],
      ['slide-up', '피리↑', 0.7],
      ['slide-down', '피리↓', 0.8],
      ['bonk', '뿅망치', 0.3],
      ['squeak', '삑삑이', 0.25],
      ['wobble', '흔들흔들', 0.9],
      ['cartoon-run', '우다다', 1.1],
      ['tiptoe', '살금살금', 1.4],
      ['honk', '빵빵', 0.6],
      ['zip', '지익', 0.35],
    ],
  },
  {
    id: 'bell',
    label: '종·딩',
    sounds: [
      ['ding-high', '딩 높게', 0.9],
      ['ding-low', '딩 낮게', 1.4],
      ['triangle', '트라이앵글', 1.6],
      ['glass', '쨍', 1.1],
      ['chime', '풍경', 1.8],
      ['doorbell', '초인종', 1.5],
      ['counter-bell', '호출 벨', 0.9],
      ['bell-toll', '뎅', 2.6],
      ['ting-ting', '팅팅', 0.8],
      ['bell-fall', '종소리↓', 1.3],
    ],
  },
  {
    id: 'magic',
    label: '반짝·마법',
    sounds: [
      ['shimmer', '샤라락', 1.2],
      ['wand', '요술봉', 0.9],
      ['fairy', '요정 가루', 1.4],
      ['twinkle', '반짝반짝', 0.7],
      ['glitter-rise', '반짝↑', 1.1],
      ['magic-appear', '뿅 나타나기', 0.8],
      ['magic-vanish', '뿅 사라지기', 0.8],
      ['chime-up', '차르릉↑', 1.3],
      ['sparkle-long', '반짝 길게', 2],
    ],
  },
  {
    id: 'impact',
    label: '쿵·타격',
    sounds: [
      ['boom', '쾅', 1.4],
      ['thud', '쿵', 0.5],
      ['kick', '둥', 0.35],
      ['punch', '퍽', 0.3],
      ['hit', '탁', 0.25],
      ['slam', '문 쾅', 0.6],
      ['bass-drop', '베이스 드롭', 1.8],
      ['cinematic-hit', '두웅', 2.2],
      ['heartbeat', '두근두근', 1.2],
      ['double-hit', '쿵쿵', 0.7],
      ['metal-hit', '깡', 1.1],
      ['wood-hit', '딱', 0.2],
      ['snare', '따닥', 0.3],
    ],
  },
  {
    id: 'tension',
    label: '긴장',
    sounds: [
      ['dun-dun', '둔둔', 1.2],
      ['suspense', '조마조마', 2.4],
      ['riser', '고조↑', 2],
      ['riser-short', '고조↑ 짧게', 1],
      ['reveal', '공개', 1.5],
      ['tick-tension', '째깍 긴장', 1.8],
      ['drone', '낮은 울림', 2.5],
      ['stinger', '깜짝 강조', 0.8],
      ['pulse', '맥박', 1.6],
      ['braam', '브아암', 2.2],
    ],
  },
  {
    id: 'ui',
    label: '알림·UI',
    sounds: [
      ['tap', '톡', 0.06],
      ['toggle-on', '켜기', 0.16],
      ['toggle-off', '끄기', 0.16],
      ['message', '메시지', 0.45],
      ['success', '완료', 0.6],
      ['error', '오류', 0.4],
      ['swipe', '쓱', 0.2],
      ['type', '타닥', 0.07],
      ['typing', '타닥타닥', 1.2],
      ['send', '보내기', 0.35],
      ['receive', '받기', 0.35],
      ['alert', '알림', 0.7],
    ],
  },
  {
    id: 'beep',
    label: '삐·검열',
    sounds: [
      ['beep-short', '삐 짧게', 0.15],
      ['beep-long', '삐- 길게', 1.2],
      ['beep-low', '삐 낮게', 0.5],
      ['bleep', '삡', 0.3],
      ['censor', '검열', 0.8],
    ],
  },
  {
    id: 'quiz',
    label: '정답·오답',
    sounds: [
      ['buzzer', '버저', 0.8],
      ['quiz-start', '퀴즈 시작', 1.3],
      ['countdown-beeps', '삐삐삐', 1.9],
      ['time-up', '시간 끝', 1.2],
      ['correct-up', '딩동댕', 1.1],
      ['wrong-low', '땡 낮게', 0.8],
      ['think', '생각 중', 2.4],
      ['question', '문제', 0.6],
    ],
  },
  {
    id: 'celebrate',
    label: '축하',
    sounds: [
      ['fanfare', '팡파르', 1.8],
      ['confetti', '색종이 팡', 0.9],
      ['win', '승리', 1.4],
      ['party-horn', '파티 나팔', 0.8],
      ['applause', '박수', 2.6],
      ['victory', '우승', 2.2],
      ['tada-grand', '짜잔', 1.6],
      ['sparkle-pop', '팡 반짝', 0.9],
    ],
  },
  {
    id: 'clock',
    label: '시계·타이머',
    sounds: [
      ['tick', '째깍', 0.08],
      ['tick-tock', '똑딱', 0.6],
      ['alarm', '따르릉', 1.4],
      ['timer-ding', '타이머 땡', 1.1],
      ['stopwatch', '초시계', 0.9],
      ['countdown-321', '3·2·1', 3.4],
      ['clock-strike', '괘종시계', 2.8],
      ['fast-tick', '째깍 빠르게', 1],
    ],
  },
  {
    id: 'game',
    label: '게임',
    sounds: [
      ['coin', '동전', 0.5],
      ['jump', '점프', 0.3],
      ['power-up', '파워업', 0.7],
      ['laser-game', '뿅뿅', 0.4],
      ['explosion-8bit', '8비트 폭발', 0.8],
      ['level-up', '레벨업', 0.9],
      ['game-over', '게임 오버', 1.6],
      ['one-up', '목숨 하나 더', 0.7],
      ['select', '선택', 0.12],
      ['hurt', '아야', 0.3],
      ['pickup', '줍기', 0.2],
      ['shoot', '발사', 0.22],
      ['blip-8bit', '8비트 삑', 0.08],
      ['stage-clear', '스테이지 클리어', 1.8],
    ],
  },
  {
    id: 'tech',
    label: '기계·전자',
    sounds: [
      ['glitch', '지지직', 0.5],
      ['zap', '찌릿', 0.3],
      ['laser', '레이저', 0.45],
      ['robot', '로봇', 0.9],
      ['scan', '스캔', 1.1],
      ['power-on', '전원 켜기', 1.1],
      ['power-off', '전원 끄기', 1.1],
      ['static', '잡음', 0.8],
      ['teleport', '순간 이동', 0.9],
      ['computer', '컴퓨터', 1.2],
      ['data', '데이터', 0.9],
      ['hum', '웅', 1.6],
    ],
  },
  {
    id: 'nature',
    label: '물·자연',
    sounds: [
      ['drop', '물방울', 0.3],
      ['splash', '첨벙', 0.9],
      ['water-bubbles', '보글보글', 1.3],
      ['rain', '빗소리', 3],
      ['wind', '바람', 3],
      ['thunder', '천둥', 2.8],
      ['bird', '새소리', 1.2],
      ['stream', '시냇물', 3],
    ],
  },
  {
    id: 'body',
    label: '몸짓',
    sounds: [
      ['clap', '짝', 0.2],
      ['snap', '손가락 딱', 0.15],
      ['slap', '찰싹', 0.25],
      ['step', '발소리', 0.3],
      ['knock', '똑똑', 0.5],
      ['gulp', '꿀꺽', 0.4],
      ['kiss', '쪽', 0.25],
      ['blink', '깜빡', 0.2],
    ],
  },
  {
    id: 'reaction',
    label: '리액션',
    sounds: [
      ['crickets', '귀뚜라미', 2.4],
      ['sad-trombone', '빰빰빰 빠암', 2.6],
      ['record-scratch', '끼익', 0.7],
      ['dramatic', '두둥!', 1.6],
      ['surprise', '깜짝', 0.6],
      ['fail', '실패', 1.2],
      ['huh', '응?', 0.5],
      ['awkward', '어색', 1.8],
      ['mystery', '수상해', 1.6],
      ['oops', '이런', 0.6],
    ],
  },
  {
    id: 'music',
    label: '짧은 음악',
    sounds: [
      ['jingle-happy', '신나는 음악', 2.6],
      ['jingle-sad', '슬픈 음악', 3.2],
      ['jingle-mystery', '신비한 음악', 3],
      ['jingle-cute', '귀여운 음악', 2.4],
      ['jingle-news', '뉴스 음악', 2.6],
      ['jingle-intro', '여는 음악', 2.8],
      ['jingle-outro', '닫는 음악', 3.2],
      ['jingle-tension', '긴장 음악', 2.8],
      ['jingle-epic', '웅장한 음악', 3.2],
      ['jingle-funny', '웃긴 음악', 2.4],
    ],
  },
  {
    id: 'camera',
    label: '카메라·영상',
    sounds: [
      ['shutter-soft', '찰칵 부드럽게', 0.2],
      ['flash-charge', '플래시 충전', 1.4],
      ['rewind', '되감기', 1],
      ['fast-forward', '빨리 감기', 1],
      ['vhs', '비디오테이프', 1.2],
      ['film', '필름', 1.6],
      ['screenshot', '화면 캡처', 0.25],
    ],
  },
  {
    id: 'transition',
    label: '전환',
    sounds: [
      ['trans-swoosh', '전환 슉', 0.45],
      ['trans-riser', '전환 고조↑', 1.2],
      ['trans-hit', '전환 쿵', 0.7],
      ['trans-glitch', '전환 지직', 0.4],
      ['trans-reverse', '전환 거꾸로', 0.7],
      ['trans-whip', '전환 휙', 0.3],
      ['trans-zoom', '전환 줌', 0.6],
      ['trans-slide', '전환 스르륵', 0.5],
      ['trans-pop', '전환 뽁', 0.25],
      ['trans-magic', '전환 반짝', 0.9],
    ],
  },
  {
    id: 'animal',
    label: '동물',
    sounds: [
      ['animal-meow', '야옹', 0.8],
      ['animal-bark', '멍멍', 0.6],
      ['animal-moo', '음매', 1.4],
      ['animal-quack', '꽥꽥', 0.6],
      ['animal-chick', '삐약', 0.4],
      ['animal-frog', '개굴', 0.7],
    ],
  },
  {
    id: 'human',
    label: '사람 소리',
    sounds: [
      ['human-cheer', '환호', 2.6],
      ['human-laughter', '하하하', 1.8],
      ['human-ooh', '우와', 1.2],
      ['human-whistle', '휘파람', 0.9],
      ['human-cough', '콜록', 0.5],
      ['human-sneeze', '에취', 0.8],
    ],
  },
  {
    id: 'sports',
    label: '스포츠',
    sounds: [
      ['sports-whistle', '호루라기', 0.9],
      ['sports-bounce', '공 튀기기', 1.2],
      ['sports-net', '골망', 0.5],
      ['sports-final-buzzer', '경기 끝', 1.8],
      ['sports-bat', '배트', 0.35],
      ['sports-start-gun', '출발 탕', 0.9],
    ],
  },
];

export const SFX_CATEGORIES: readonly { readonly id: string; readonly label: string }[] = GROUPS.map(
  ({ id, label }) => ({ id, label }),
);

export const SFX_CATALOG: readonly Readonly<SfxEntry>[] = [
  ...FIRST.map(([id, label, seconds, category]) => ({ id, label, category, seconds, file: `${id}.wav` })),
  ...GROUPS.flatMap(({ id: category, sounds }) =>
    sounds.map(([id, label, seconds]) => ({ id, label, category, seconds, file: `${id}.ogg` })),
  ),
];

const FILES = new Map(SFX_CATALOG.map(({ id, file }) => [id, file]));

export function isSfxSound(id: unknown): id is string {
  return typeof id === 'string' && FILES.has(id);
}

export function sfxFileName(sound: string): string | null {
  return FILES.get(sound) ?? null;
}

/** An effect that an AI made lies with the user's music, and clips name it in the same way. */
const OWN_EFFECT = /^user:(ai-sfx-[\w-]+\.\w+)$/;

/** Returns the file name of an effect that an AI made for the user; null for any other sound. */
export const ownSfxFile = (sound: string): string | null => OWN_EFFECT.exec(sound)?.[1] ?? null;

export function getSfxFilePath(folder: string, sound: string): string {
  return `${folder}/${sfxFileName(sound) ?? `${sound}.wav`}`;
}
