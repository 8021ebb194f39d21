export const FACET_LABELS = {
  tempo: { slow: '느리게', medium: '보통', fast: '빠르게' },
  use: {
    vlog: '브이로그',
    study: '공부',
    travel: '여행',
    cooking: '요리',
    ad: '광고',
    moving: '감동',
    news: '뉴스',
    variety: '예능',
    game: '게임',
    workout: '운동',
  },
  instrument: {
    drums: '드럼',
    guitar: '기타',
    piano: '피아노',
    synth: '신스',
    ukulele: '우쿨렐레',
    strings: '현악기',
  },
  length: { short: '70초 미만', medium: '70~80초', long: '80초 이상' },
};

export const SUGGESTION_REASONS = {
  slow: '느긋한 말에 어울려요',
  medium: '말 빠르기에 맞아요',
  fast: '빠른 말에 어울려요',
  longEnough: '끝까지 이어져요',
};

/** Words in a clip that suggest a music genre. */
export const GENRE_WORDS: readonly (readonly [genre: string, words: RegExp])[] = [
  ['emotional', /감동|눈물|그리움|그리워|위로|이별/],
  ['tension', /사건|범인|충격|미스터리|위험/],
  ['comic', /웃긴|웃겨|황당|장난|ㅋㅋ/],
  ['cinematic', /도전|성공|우승|역사/],
  ['vlog', /여행|소풍|일상|브이로그/],
  ['acoustic', /요리|레시피|캠핑|가족/],
  ['electronic', /운동|헬스|러닝|게임/],
  ['lofi', /공부|독서|강의|면접/],
];
