// Reads requests about sound: volumes, music, noise, pauses and fillers. Each reader gets its clause without the name
// of the target.
import { SAY_SOURCE_TIMES_MAX, SAY_TIMES_MAX, type SayArgs, type SayVolume } from '#shared/say-types.ts';
import { amountIn, TIMES } from './amounts.ts';
import { type Reading, reading, unknown } from './reading.ts';
import { EFFECT_SOUND, SOUND } from './targets.ts';
import { anyOf, words } from './word-list.ts';
import {
  ADD,
  BIG,
  CUT,
  GRIPE,
  GROW,
  has,
  knowsAll,
  LARGEST,
  LESSEN,
  LOWER,
  PARTIAL,
  RAISE,
  READ,
  REMOVE,
  SMALL,
  SMALLEST,
  SWITCH_OFF,
  SWITCH_ON,
  TOO_BIG,
  TOO_SMALL,
  without,
} from './words.ts';

export const TOO_LOUD = anyOf(
  TOO_BIG,
  words`
    시끄[러럽][움운]?, (?<![가-힣])[세쎄]([다네]|(?![가-힣])), 튀[어네]
    (너무|넘) (세|쎄|높(?![여이임일])|강[해하한]), 귀가? 아[파프], 쩌렁, 왕왕, 귀청
    too (loud|high|strong), (?<=(is|are) )(so |really |very |a bit |kinda )?loud, overpowering
  `,
);
export const TOO_QUIET = anyOf(
  TOO_SMALL,
  words`
    (잘|거의|하나도) 안 들[려리림립](?!게), 들리[지질] 않(?![게도]), 안 들[려리림립](?![게도]), 묻[혀히힌힙]
    (너무|넘) (약[해하한]|낮(?![춰추출춤])|조용(?!히|하게)), 멀게 들[려리린립]
    too (quiet|low|soft), (can't|cannot|cant|can barely|can hardly) hear, hard to hear
  `,
);
export const LOUDER = words`
  잘 들리게, 빵빵하게, 세게, 쎄게, 강하게, 증폭
  louder, boost, amplify, pump, crank, as loud
`;
export const QUIETER = words`
  조용하게, 조용히, 약하게, 은은하게, 은은히, 잔잔하게, 희미하게, 죽여, 죽이
  quieter, softer, quiet, soft, quietly, softly, tone
`;
const UP = anyOf(BIG, GROW, RAISE, LOUDER);
const DOWN = anyOf(SMALL, LESSEN, LOWER, QUIETER);
const LEVEL = words`
  크기, 레벨, 마이크, 녹음(된|한), 틀어, 말하는, 세기, 들리게, 깔리게, 들려, 들리
  (뒤에 )?(깔린|깔리는|깔려|나오는|들리는), 배경
  level, background
`;
export const SILENT = words`음소거, 뮤트, mute`;
const MUTE = anyOf(SILENT, words`안 들리게, 안 나게`);
const UNMUTE = words`${MUTE}[를을]? (해제|취소|풀어|풀고|꺼|끄), unmute`;
/** A volume to reach, as in 「30%로」. In 「30% 줄여줘」 it could be a share of the present volume or of the full one. */
const PERCENT = /(\d+(?:\.\d+)?)%?\s*(?:정도|쯤)?\s*(?:으로|로|까지)|(\d+(?:\.\d+)?)%(?=만?\s*(?:해|$))/g;

function readLevel(clause: string, sound: SayArgs['sound-level']['sound']): Reading | null {
  const found = [...clause.matchAll(PERCENT)];
  const rest = without(clause, PERCENT);
  const [up, down] = [has(rest, UP), has(rest, DOWN)];
  if (found.length !== 1 || (up && down) || !knowsAll(rest, UP, DOWN, GRIPE, SOUND, LEVEL)) return null;
  const percent = Number(found[0]![1] ?? found[0]![2]);
  return reading('sound-level', { sound, percent, ...((up || down) && { change: up ? 'up' : 'down' }) });
}

/** Returns null when the clause is no volume request, contradicts itself, or asks for more than a volume. */
function readVolume(clause: string, most: number): SayVolume | null {
  if (has(clause, MUTE, LARGEST, SMALLEST)) return null;
  const wish = without(clause, TOO_LOUD, TOO_QUIET);
  const up = has(clause, TOO_QUIET) || has(wish, UP);
  const down = has(clause, TOO_LOUD) || has(wish, DOWN);
  const times = amountIn(clause, TIMES);
  if ((up && down) || !knowsAll(wish, UP, DOWN, TIMES, GRIPE, SOUND, LEVEL)) return null;
  if (times === undefined) return up || down ? { change: up ? 'up' : 'down' } : null;
  if (!(times > 0 && times <= most) || times === 1 || (times > 1 ? down : up)) return null;
  return { change: times > 1 ? 'up' : 'down', times };
}

const TAKE_OUT = anyOf(REMOVE, SWITCH_OFF, words`안 나오게, 날려, 날리`);
const takesOut = (clause: string) => {
  const wish = without(clause, TOO_LOUD);
  return has(wish, TAKE_OUT) && knowsAll(wish, TAKE_OUT, GRIPE, SOUND, LEVEL);
};

const PUT_IN = anyOf(ADD, SWITCH_ON, words`필요[해하합], 나오게`);
const QUIETLY = anyOf(DOWN, words`은은한, 조용한, 작은, 살짝, 살살, 가볍게, subtle, gentle, light, low`);
/**
 * Kinds of music by which the track list is sorted. A request for another kind is left to the user's own choice in that
 * list.
 */
const KIND = words`
  신나는, 신나게, 밝은, 경쾌한, 차분한, 감성적인, 감성, 따뜻한, 귀여운, 웅장한, 잔잔한, 여유로운, 설레는
  몽환적인, 유쾌한, 피아노, 기타, 드럼, 우쿨렐레, 로파이, 힙합, 어쿠스틱, 디스코, 레트로
`;
const MOOD = words`
  (잘 )?어울리는, 적당한, 괜찮은, 좋은, 분위기( 있는|에 맞는)?, 느낌, 아무 거나, 아무, 하나, 뭐라도, 소리 나는
  골라서?, 뒤에
  nice, fitting, behind, under
`;

export function readMusic(clause: string): Reading {
  // 「음악만 나오게」 asks to silence everything else.
  if (has(clause, MUTE) || /§만\s*(?:나오|들리|켜)/.test(clause)) return unknown();
  // 「더 작게 깔아줘」 refers to music that the clip already has.
  const isThere = /더\s*(?:작게|크게|낮게)/.test(clause);
  if (isThere) return readMusic(clause.replace(PUT_IN, READ).replace('더', ''));
  if (has(clause, PUT_IN) && knowsAll(clause, PUT_IN, QUIETLY, KIND, MOOD, SOUND, LEVEL))
    return reading('bgm-add', { size: has(clause, QUIETLY) ? 'small' : 'normal' });
  if (takesOut(clause)) return reading('bgm-remove', {});
  const volume = readVolume(clause, SAY_TIMES_MAX);
  return volume ? reading('bgm-volume', volume) : (readLevel(clause, 'bgm') ?? unknown());
}

export const CLEAN = words`
  깨끗(하게|이|히), 깔끔하게, 또렷(하게|이|히), 선명하게, 맑게, 클린하게, 개선, 보정, 향상
  clean( up)?, cleaner, clearer, denoise, enhance, improve
`;

/** Reads requests to silence the clip's own sound, or to let it be heard again. */
function readSwitch(clause: string): Reading | null {
  const silence = anyOf(MUTE, TAKE_OUT);
  const sound = anyOf(UNMUTE, SWITCH_ON, words`나오게, 들리게`);
  // 시끄러워 contains the verb 끄.
  const wish = without(clause, TOO_LOUD);
  const percent = has(wish, UNMUTE) ? 'on' : has(wish, silence) ? 0 : has(wish, sound) ? 'on' : null;
  const isPlain = knowsAll(wish, UNMUTE, silence, sound, GRIPE, SOUND, /원본/g);
  return percent !== null && isPlain ? reading('sound-level', { sound: 'source', percent }) : null;
}

/** A voice can be made louder, but not taken out of the sound around it. */
export function readSource(clause: string, part: 'all' | 'voice' | 'music'): Reading {
  if (part === 'music' && takesOut(clause)) return reading('bgm-remove', {});
  if (part !== 'music' && has(clause, CLEAN) && knowsAll(clause, CLEAN, SOUND, LEVEL, words`quality`))
    return reading('noise', {});
  const level = (part === 'all' && readSwitch(clause)) || (part !== 'music' && readLevel(clause, 'source'));
  if (level) return level;
  // A low or high voice is about pitch, not volume.
  const volume =
    /[낮높]게/.test(clause) && !has(clause, SOUND) ? null : readVolume(clause, SAY_SOURCE_TIMES_MAX);
  if (!volume || (part === 'music' && volume.change === 'up')) return unknown();
  return reading('source-volume', part === 'music' ? { ...volume, part } : volume);
}

export function readEffectSounds(clause: string): Reading | null {
  if (!has(clause, EFFECT_SOUND)) return null;
  const rest = without(clause, EFFECT_SOUND);
  const volume = readVolume(rest, SAY_TIMES_MAX);
  if (volume) return reading('sfx-volume', volume);
  // 「효과음 하나 빼줘」 doesn't say which.
  if (takesOut(rest) && !/하나|한\s*개/.test(rest))
    return reading('sound-level', { sound: 'sfx', percent: 0 });
  return readLevel(rest, 'sfx');
}

export const TIDY = words`
  정리, 편집, 압축, 최소화, 이어(?= ?[줘주지]), (?<![가-힣])잡(?=[자을죠]), (이어|딱딱|바짝)? ?붙여, 당겨
  다듬, 잡아, 잡고, 걸러, 거르, 안 들리게, 안 나오게, 안 나게, 짧게, 타이트하게
  tighten( up)?, shorten, clean( up| out)?, tidy( up)?, fix, filter( out)?, edit out, cancel, suppress
  reduction, removal
`;
const GET_RID = anyOf(CUT, REMOVE, TIDY, LESSEN);
const AMOUNT = words`
  \d, (조금|살짝|약간|하나|[긴짧]은? (것|거|곳|데))만, 일부, 몇 (개|군데), 덜
  some of, a few
`;
const ALL_OVER = words`
  최대한, 말과, 중간 중간, 사이 사이, 중간, 사이, 군데 군데, 말 할 때, 말 하면서, 말 하는, 자꾸, 계속, 있는
  들어간, 들리는, 섞인, 나는, 긴, 같은 (거|것|말|소리), 이런 (거|것|말), 부분, 구간, 뒤에, 찾아, 골라서?
  out, there, those, these, words?, between( sentences| words)?, where, says?, every
`;
/** Words that call something a nuisance, which is a request to remove it. */
const NUISANCE = words`
  많[아네은습다으], 심[해하한합], 거슬, 시끄[러럽], (너무|넘) (길|긴|기[네다]|커|크), 신경 쓰, 때문에
  too (many|much|long|loud), annoying, a lot of
`;

const wantsRid = (clause: string, ...own: RegExp[]) =>
  has(clause, GET_RID, NUISANCE, ...own) &&
  knowsAll(clause, GET_RID, NUISANCE, ...own, ALL_OVER, GRIPE, SOUND);

export function readSpeechCut(clause: string, intent: 'pause-cut' | 'filler-cut'): Reading {
  if (has(clause, AMOUNT)) return unknown('amount');
  return wantsRid(clause) ? reading(intent, {}) : unknown();
}

export function readNoise(named: string): Reading {
  // The source of a noise doesn't matter, so it is removed from the clause: 「밖에서 나는 차 소리 같은 소음」.
  const clause = has(named, PARTIAL, /화면|화질|\d/g)
    ? named
    : named.replace(/^[가-힣\s]*(?:같은|나는|거리는|대는|들리는|들어간)\s*(?=§)/, '');
  // 「잡음 있는 부분 잘라줘」 asks for a cut, not for noise removal.
  if (/부분|구간/.test(clause)) return unknown();
  return wantsRid(
    clause.replace(/(?<=제거|감소)\s*(?:기능)?\s*켜/, ''),
    CLEAN,
    DOWN,
    words`캔슬링?, 들[려린립], 껴, 섞[여인], 들어[가간갔], 나(?=[요네]|$)`,
  )
    ? reading('noise', {})
    : unknown();
}
