// Reads a typed request into steps by fixed rules, without a server.
import { type SayIntent, type SayReason, type SayStep, sayStepFrom } from '#shared/say-types.ts';
import { acts, isBareAmount, type SayClause, splitSayClauses } from './clauses.ts';
import { clauseRefusal, readSayClause, requestPartOf } from './read-clause.ts';
import { AS_NEW } from './read-title.ts';
import { isKnown, takesAway } from './reading.ts';
import { ANY_TARGET, findTargets, isTextTarget, namesOwnTarget, type SayTarget, SOUND } from './targets.ts';
import { words } from './word-list.ts';
import { ADD, CUT, has, REMOVE } from './words.ts';

/** Two different steps of one of these kinds contradict each other, so both count as unread. */
const ONE_OF_A_KIND: SayIntent[] = [
  'bgm-volume',
  'bgm-add',
  'title-set',
  'caption-move',
  'speed',
  'title-size',
  'caption-size',
  'caption-show',
  'source-volume',
  'source-rotate',
  'sfx-volume',
  'title-show',
  'sound-level',
];

/** Endings that make a clause the condition or the moment of the next one: 「자막 나올 때 음악 줄여」. */
const JOINING_END = words`((?<![으주])면|다가|때만?|동안|채로?)$`;
const LEANS_BACK = words`
  그만큼, 그 만큼, 그 자리, 거기에?, 그 부분, 그때, 그 때, 그거에, 그에 맞, 똑같이, 반대로
  that much, the same, accordingly, there(?! is| are)
`;
const ASPECT = words`
  크기, 사이즈, 색깔?, 위치, 자리, 글꼴, 폰트, 모양, 내용, 줄
  size, colou?r, place, position, font
`;
const TAKES_BACK = /^(?:아\s*)?(?:아니|아냐)|^(?:no|actually|wait)[ ,]+(?:wait|no|not|never)/i;

export function unknownStep(text: string, reason?: SayReason | null): SayStep<'unknown'> {
  return { intent: 'unknown', args: reason ? { reason } : {}, text };
}

function isSplitLinked({ text, negative }: SayClause, next: SayClause | undefined): boolean {
  if (negative || !next) return false;
  // In 「자막 빼고 제목만 크게」, 빼고 means "except". Elsewhere it can mean "take out and".
  const excepts =
    /(?:자막|제목|음악|소리)\S?\s*빼고$/.test(text) &&
    /^\S+(?: \S+)?만/.test(next.text) &&
    !/\d/.test(text + next.text) &&
    acts(next.text) &&
    has(next.text.split('만')[0]!.split(' ').at(-1)!, ANY_TARGET);
  return excepts || has(text, JOINING_END) || has(requestPartOf(next.text), LEANS_BACK);
}

/** Steps of the same kind set the same thing. Mirroring may be combined with a turn. */
function kindOf({ intent, args }: SayStep): string {
  if ('turn' in args && args.turn === 'mirror') return 'mirror';
  return 'sound' in args ? `${intent} ${args.sound}` : intent;
}

function dropSayConflicts(steps: SayStep[]): SayStep[] {
  const cuts = steps.filter(({ intent }) => intent === 'trim-edge' || intent === 'range-cut');
  const keeps = cuts.some(({ args }) => 'mode' in args);
  const conflicts = (step: SayStep) =>
    cuts.includes(step)
      ? cuts.some(
          (other) =>
            other !== step &&
            (keeps || ('edge' in step.args && 'edge' in other.args && other.args.edge === step.args.edge)),
        )
      : ONE_OF_A_KIND.includes(step.intent) &&
        steps.some(
          (other) =>
            kindOf(other) === kindOf(step) && JSON.stringify(other.args) !== JSON.stringify(step.args),
        );
  return steps.map((step) => (conflicts(step) ? unknownStep(step.text) : step));
}

/** 「제목 지우고 "봄날"로 바꿔줘」 asks for another title. Where that can't be read, the title isn't taken out either. */
function joinReplacements(steps: readonly SayStep[]): SayStep[] {
  const joined: SayStep[] = [];
  for (const step of steps) {
    const last = joined.at(-1);
    const replaces = !isKnown(step) && has(step.text, AS_NEW) && !has(requestPartOf(step.text), ANY_TARGET);
    if (last && takesAway(last) && replaces) joined.splice(-1, 1, unknownStep(`${last.text} ${step.text}`));
    else joined.push(step);
  }
  return joined;
}

/** `title` is the clip's current title. Returns no steps when the rules can't read the text. */
export function parseSayText(typed: string, title = ''): SayStep[] {
  const text = typed.normalize('NFC').trim();
  const clauses = splitSayClauses(text);
  for (const [place, clause] of clauses.entries()) {
    const reason = clause.negative ? null : clauseRefusal(clause.text);
    const isAboutAll =
      !has(requestPartOf(clause.text), ANY_TARGET) || (place > 0 && TAKES_BACK.test(clause.text));
    if (reason && reason !== 'how' && isAboutAll) return /\s/.test(text) ? [unknownStep(text, reason)] : [];
  }

  let carried: SayTarget | null = null;
  const steps = clauses.flatMap((clause, place) => {
    const { targets } = findTargets(requestPartOf(clause.text));
    const before = carried;
    const isNewText = !namesOwnTarget(clause.text) && has(clause.text, ADD);
    // After 「자막 빼지 말고 크게」 and 「자막 색은 두고 크게」 the captions are still the subject. After 「자막 말고 크게」 they aren't.
    const goesOn = !clause.negative || acts(clause.text) || has(clause.text, ASPECT);
    if (targets.length === 1 && goesOn && !isNewText) carried = targets[0]!;
    else if (targets.length > 0 || /\d|속도|화면/.test(clause.text)) carried = null;
    if (clause.negative) return [];
    const previous = clauses[place - 1];
    if (isSplitLinked(clause, clauses[place + 1]) || (previous && isSplitLinked(previous, clause)))
      return unknownStep(clause.text, 'split');
    // In 「확대하고 2배로」 the amount may mean zoom or speed, so the request is not carried out.
    if (previous && isBareAmount(clause.text) && !has(previous.text, CUT, REMOVE))
      return unknownStep(clause.text, 'split');
    // In 「음악 넣고 볼륨 10%로」 the volume is that of the new music.
    const isOfMusic = before === 'bgm' && has(previous!.text, ADD) && !namesOwnTarget(clause.text);
    const setsMusic = isOfMusic && /%/.test(requestPartOf(clause.text));
    const read = readSayClause(setsMusic ? clause.text.replace(SOUND, '음악') : clause.text, before, title);
    const leans = targets.length === 0 && isTextTarget(before);
    return read.map((step) =>
      leans && step.intent === 'unknown' && !step.args.reason ? { ...step, near: before! } : step,
    );
  });
  // A single word is only taken as a request when the rules can read it, as when several words were typed without
  // spaces.
  if (!/\s/.test(text) && !steps.some(isKnown)) return [];
  return dropSayConflicts(joinReplacements(steps.map((step) => sayStepFrom(step) ?? unknownStep(step.text))));
}
