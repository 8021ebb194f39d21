// Runs the steps of a typed request. A runner changes nothing itself: it returns commands, or the reason why there are
// none.
import { clamp, roundTo } from '#shared/numbers.ts';
import { turnedRight } from '#shared/orientation.ts';
import { captionSwitchPatch } from '#shared/project/captions/caption-switch.ts';
import { playedLength } from '#shared/project/cuts/cut-times.ts';
import type { EditCommand, Patch } from '#shared/project/edit-commands.ts';
import { MAX_TITLE_LINE_CHARS } from '#shared/project/editor-limits.ts';
import { captionHomeOf } from '#shared/project/looks/text-home.ts';
import {
  type Clip,
  clipSpeed,
  type Design,
  MAX_BGM_VOLUME,
  MIN_BGM_VOLUME,
  MIN_SEGMENT_SECONDS,
  newId,
  type Project,
  TITLE_LINES,
  type TitleBlock,
} from '#shared/project/project-types.ts';
import {
  SAY_SPEEDS,
  type SayIntent,
  type SaySizeChange,
  type SayStep,
  type SayVolume,
} from '#shared/say-types.ts';
import { trimClipBy } from '../cuts/cut-commands.ts';
import { cutStretch } from '../cuts/cut-stretch.ts';
import { DONE_TEXTS, SOUND_NAMES, WHY_TEXTS } from './ko-say.ts';
import { plainOf } from './read/clauses.ts';
import { findTargets } from './read/targets.ts';
import { captionHeightOf, nextSizeChange, type SizeChange, sayFactsOf } from './say-facts.ts';
import { KEEP_MARGIN_SECONDS } from './say-plan.ts';
import { withTitleWords } from './title-words.ts';

/**
 * What a runner may read besides its step. Of the project, only the source is used here, to work
 * out text sizes and caption heights. Nothing in it is written to; a change exists only as a
 * returned command.
 */
interface RunContext {
  project: Project;
  clip: Clip;
  /**
   * Read by the two runners that change the cuts, `trim` and `cutOut`. Speed, rotation, texts and
   * sound can still be changed while it is true.
   */
  cutsLocked: boolean;
}
/**
 * The two shapes are told apart by whether `why` is present. The order of `commands` matters,
 * because a later one may depend on ids that an earlier one leaves alone.
 */
type Outcome = { commands: EditCommand[]; line: string } | { why: string };

/**
 * The patch names only the fields that change. Runners pass null to clear a field, for example
 * `bgm: null` to remove the music.
 */
const setDesign = ({ id }: Clip, design: Patch<Design>): EditCommand => ({
  type: 'set-design',
  clipId: id,
  design,
});
const setTitle = ({ id }: Clip, title: Patch<TitleBlock>): EditCommand => ({
  type: 'set-title',
  clipId: id,
  title,
});
const done = (line: string, ...commands: EditCommand[]): Outcome => ({ commands, line });

// ── Cuts and speed ──────────────────────────────────────────────────────────────────────────────────────

const TRIM_WHYS = { locked: WHY_TEXTS.locked, empty: WHY_TEXTS.noCuts, 'too-long': WHY_TEXTS.tooLong };

/**
 * With `mode`, `seconds` is the length to keep and `edge` is the side that stays, so the surplus
 * comes off the opposite side. Keeping the first 10 s of a 30 s clip trims 20 s from the end.
 * Without `mode`, `seconds` come off the named edge itself.
 */
function trim(
  { args: { edge, seconds, mode } }: SayStep<'trim-edge'>,
  { clip, cutsLocked: locked }: RunContext,
): Outcome {
  const surplus = playedLength(clip) - seconds;
  // Asking to keep 10 s of an 8 s clip gives a surplus of -2, which can't be trimmed. A surplus
  // below the margin is refused as well.
  if (mode && surplus < KEEP_MARGIN_SECONDS) return { why: WHY_TEXTS.shorter };
  const { commands, why } = mode
    ? trimClipBy(clip, edge === 'start' ? 'end' : 'start', surplus, { locked })
    : trimClipBy(clip, edge, seconds, { locked });
  // The answer repeats the edge and seconds of the request, not the opposite edge and surplus that
  // were passed to `trimClipBy`. Each reason that function can give needs an entry in `TRIM_WHYS`.
  return why
    ? { why: TRIM_WHYS[why] }
    : { commands, line: DONE_TEXTS[mode ? 'kept' : 'trimmed'](edge, seconds) };
}

/**
 * With `mode`, the range is what remains and everything around it goes; without it, the range
 * itself is removed.
 */
function cutOut(
  { args: { from, to, mode } }: SayStep<'range-cut'>,
  { clip, cutsLocked }: RunContext,
): Outcome {
  // Checked here because `cutStretch` isn't told about the lock, unlike `trimClipBy`.
  if (cutsLocked) return { why: WHY_TEXTS.locked };
  const length = playedLength(clip);
  // The clocks show whole seconds, so a clip of 9.7 s seems to end at 10.
  if (to >= length + 1 || from >= length) return { why: WHY_TEXTS.beyondEnd(length) };
  // `to` may lie up to a second past the end, so it is capped first. In a clip of 9.7 s, removing
  // 4 to 10 takes out 5.7 s and leaves 4 s; keeping 4 to 10 leaves 5.7 s.
  const kept = mode ? Math.min(to, length) - from : length - (Math.min(to, length) - from);
  if (kept < MIN_SEGMENT_SECONDS) return { why: WHY_TEXTS.tooLong };
  // The later stretch goes first, so that the cut before it keeps its id.
  const stretches = mode
    ? [
        { from: to, to: length },
        { from: 0, to: from },
      ]
    : [{ from, to }];
  // Both stretches are worked out on the clip as it is before any cut, so their times belong to
  // the same clock.
  return done(
    DONE_TEXTS.stretch(from, to, Boolean(mode)),
    ...stretches.flatMap((stretch) => cutStretch(clip, stretch, newId)),
  );
}

/**
 * Relies on `SAY_SPEEDS` being in ascending order. A speed between two listed ones goes to its
 * neighbour in the wanted direction; past either end the result is undefined.
 */
export const speedBeside = (speed: number, isUp: boolean) =>
  isUp ? SAY_SPEEDS.find((other) => other > speed) : SAY_SPEEDS.findLast((other) => other < speed);

function setSpeed({ args, text }: SayStep<'speed'>, { clip }: RunContext): Outcome {
  const now = clipSpeed(clip);
  // 「더 빠르게」 is read as 1.25 times. For a clip that already plays at 1.5 times, the value must be relative to its
  // present speed.
  const isRelative = now !== 1 && (args.speed === 1.25 || args.speed === 0.75) && !/\d/.test(plainOf(text));
  // A digit in the text makes the value absolute. At 1.5 times, a plain wish for faster takes the
  // next listed speed above 1.5, whereas a typed 1.25 slows the clip down to 1.25.
  const speed = isRelative ? speedBeside(now, args.speed > 1) : args.speed;
  if (!speed) return { why: args.speed > 1 ? WHY_TEXTS.fastest : WHY_TEXTS.slowest };
  // A cut with a speed of its own means that the clip doesn't play evenly yet, so the command is
  // still sent even if the clip's speed already matches.
  const isSo = speed === now && clip.segments.every((cut) => cut.speed === undefined);
  return isSo ? { why: WHY_TEXTS.already } : done(DONE_TEXTS.speed(speed), setDesign(clip, { speed }));
}

/**
 * Degrees to the right, which is why a turn to the left is 270.
 */
const QUARTERS = { cw: 90, flip: 180, ccw: 270 };

function rotate(
  { args: { turn } }: SayStep<'source-rotate'>,
  { clip: { id: clipId, design } }: RunContext,
): Outcome {
  // Leaving early for these two also narrows `turn` to the keys that `QUARTERS` and the texts
  // below have.
  if (turn === 'side' || turn === 'upside') return { why: WHY_TEXTS.unasked };
  // Mirroring is a toggle: a second request undoes the first, and a design without the field
  // counts as not mirrored.
  if (turn === 'mirror')
    return done(DONE_TEXTS.turned.mirror, { type: 'set-mirror', clipId, mirror: !design.mirror });
  return done(DONE_TEXTS.turned[turn], {
    type: 'set-rotate',
    clipId,
    rotate: turnedRight(design, QUARTERS[turn]),
  });
}

// ── Title and captions ──────────────────────────────────────────────────────────────────────────────────

/** A size for the whole title replaces the sizes of its lines. */
export const sizeCommand = (clip: Clip, change: SizeChange) =>
  'title' in change
    ? setTitle(clip, { ...change.title, line1Size: null, line2Size: null, line3Size: null })
    : setDesign(clip, change);

/**
 * Serves both the title and the captions. Each must be visible or written before its size can
 * change. `nextSizeChange` gives nothing when there is no further size, and the direction then
 * decides which limit the answer names.
 */
function resize(target: 'title' | 'caption', change: SaySizeChange, { project, clip }: RunContext): Outcome {
  const facts = sayFactsOf(clip, project.source);
  if (target === 'title' && facts.titleLines.length === 0) return { why: WHY_TEXTS.noTitle };
  if (target === 'caption' && !facts.captionShown) return { why: WHY_TEXTS.captionsOff };
  const isUp = change === 'up' || change === 'max';
  const next = nextSizeChange(target, facts, change, 'say');
  return next
    ? done(DONE_TEXTS.size[target](isUp), sizeCommand(clip, next))
    : { why: isUp ? WHY_TEXTS.most : WHY_TEXTS.least };
}

/** Counts in the captions' own steps. There are 50 of them up and 50 down. Nobody would see a move below `least`. */
const NUDGE = { step: 20, most: 50, least: 5 };
/**
 * Words that turn a single step into a move as far as possible, such as those for the very top or
 * the bottom.
 */
const TO_EDGE = /맨|최대한|제일|가장|끝|상단|하단|꼭대기|바닥|top|bottom/i;

/** Moves the captions one step up or down. Returns null when they can't go further. */
export function nudgedCaptions(clip: Clip, source: Project['source'], by: number): EditCommand | null {
  const { captionOffsetY: earlier = 0 } = clip.design;
  // Negative offsets are up. From 40, a step down wants 60 and gets 50, a move of 10. From 48 it
  // gets 50 too, but a move of 2 is below `least` and counts as none.
  const captionOffsetY = clamp(earlier + by * NUDGE.step, -NUDGE.most, NUDGE.most);
  if (Math.abs(captionOffsetY - earlier) < NUDGE.least) return null;
  const moved = { ...clip, design: { ...clip.design, captionOffsetY } };
  // The offset can change while the captions stay at the same height. Comparing heights keeps such
  // a command from being reported as a move.
  const moves = captionHeightOf(moved, source) !== captionHeightOf(clip, source);
  return moves ? setDesign(clip, { captionOffsetY }) : null;
}

function moveCaptions(
  { args: { place }, text }: SayStep<'caption-move'>,
  { project: { source }, clip }: RunContext,
): Outcome {
  const { design } = clip;
  if (design.captionStyle === 'none') return { why: WHY_TEXTS.captionsOff };
  // Smaller heights are nearer the top, so anything below 50 counts as the upper half.
  const isHigh = captionHeightOf(clip, source) < 50;
  // For the middle, the direction depends on where the captions are now: down from the upper half,
  // up from the lower one.
  const towards = place === 'up' || (place === 'middle' && !isHigh) ? -1 : 1;
  const goesFar = place === 'middle' || TO_EDGE.test(plainOf(text));
  // True only if the captions are in the half opposite to the wanted edge: high and asked down, or
  // low and asked up. If they are already on the right side, a nudge is enough.
  if (place !== 'middle' && goesFar && isHigh === (place === 'down')) {
    // The title stands at the other edge, so title and captions change places if the captions' look allows it.
    const positionPreset = isHigh ? 'title-top-caption-bottom' : 'title-bottom-caption-top';
    // A trial design that is only measured, never sent. It shows where the captions would land
    // with the other preset and no offset.
    const swapped = { ...design, captionOffsetY: 0, title: { mode: 'fixed', positionPreset } } as const;
    const line =
      sayFactsOf(clip, source).titleLines.length > 0
        ? DONE_TEXTS.captionSwapped[place]
        : DONE_TEXTS.captionMoved[place];
    // `<` binds tighter than `!==`, so this asks whether the captions change halves. If their look
    // keeps them where they are, the code goes on to the ordinary nudge.
    if (captionHeightOf({ design: swapped }, source) < 50 !== isHigh)
      return done(
        line,
        setTitle(clip, { positionPreset, offsetY: null }),
        setDesign(clip, { captionOffsetY: captionHomeOf({ ...design, positionPreset }) || null }),
      );
  }
  // The huge factor is cut down to the largest allowed offset by the clamp in `nudgedCaptions`.
  const command = nudgedCaptions(clip, source, towards * (goesFar ? Number.MAX_SAFE_INTEGER : 1));
  return command ? done(DONE_TEXTS.captionMoved[place], command) : { why: WHY_TEXTS.noFurther };
}

function showCaptions({ args: { show } }: SayStep<'caption-show'>, { clip }: RunContext): Outcome {
  if (show === 'on' && clip.segments.every(({ captions }) => captions.length === 0))
    return { why: WHY_TEXTS.noCaptions };
  // Refuses when the present state equals the wanted one: style `none` and asked off, or another
  // style and asked on.
  if ((clip.design.captionStyle === 'none') === (show === 'off')) return { why: WHY_TEXTS.already };
  return done(DONE_TEXTS.captionShown[show], setDesign(clip, captionSwitchPatch(clip.design, show === 'on')));
}

function showTitle({ args: { show } }: SayStep<'title-show'>, { clip }: RunContext): Outcome {
  const { title } = clip.design;
  // Lines that hold only spaces count as unwritten, so a blank title can't be switched on.
  const isWritten = TITLE_LINES.some((line) => title?.[line]?.trim());
  const isShown = isWritten && title?.mode !== 'none';
  if (show === 'on' && !isWritten) return { why: WHY_TEXTS.noTitle };
  if (isShown === (show === 'on')) return { why: WHY_TEXTS.already };
  // Only the mode changes, so the words aren't part of the command. Switching on always gives
  // `fixed`, whatever the mode was before the title was hidden.
  return done(DONE_TEXTS.titleShown[show], setTitle(clip, { mode: show === 'on' ? 'fixed' : 'none' }));
}

/** Titles longer than this are broken into two lines at the space nearest to the middle. */
const ONE_LINE_CHARS = 12;

/**
 * In "aaaa bbbb cccc" the middle is 7 and the spaces are at 4 and 9, so it breaks at 9 into "aaaa
 * bbbb" and "cccc". On a tie the earlier space wins, as the sort is stable. A long text without
 * spaces stays whole.
 */
function titleLinesOf(text: string): string[] {
  const offMiddle = (at: number) => Math.abs(at - text.length / 2);
  const [at] = [...text.matchAll(/ /g)]
    .map(({ index }) => index)
    .sort((one, other) => offMiddle(one) - offMiddle(other));
  return at === undefined || text.length <= ONE_LINE_CHARS ? [text] : [text.slice(0, at), text.slice(at + 1)];
}

function writeTitle(clip: Clip, lines: string[]): Outcome {
  if (TITLE_LINES.some((line, at) => (lines[at]?.length ?? 0) > MAX_TITLE_LINE_CHARS[line]))
    return { why: WHY_TEXTS.titleTooLong };
  // Empty lines are dropped, so the lines after them move up. If nothing is left, `line1` becomes
  // an empty string.
  const [line1 = '', line2, line3] = lines.map((line) => line.replace(/\s+/g, ' ').trim()).filter(Boolean);
  // An intro title stays one. Any other mode, even `none`, becomes `fixed`, so newly written words
  // are shown.
  const mode = clip.design.title?.mode === 'intro' ? 'intro' : 'fixed';
  return done(DONE_TEXTS.title, setTitle(clip, { mode, line1, line2, line3 }));
}

function replaceInTitle(
  { args: { from, to } }: SayStep<'title-replace'>,
  { project, clip }: RunContext,
): Outcome {
  const { titleLines } = sayFactsOf(clip, project.source);
  if (titleLines.length === 0) return { why: WHY_TEXTS.noTitle };
  // The lines are searched as one text, which lets the named words match across a line break.
  const changed = withTitleWords(titleLines.join('\n'), from, to);
  // Must compare with null: an empty string is a valid result, when the whole title was removed.
  if (changed === null) return { why: WHY_TEXTS.notInTitle(from) };
  const lines = changed.split('\n');
  // When the replaced words reached over a line break, the break is gone and the lines are divided again.
  return writeTitle(clip, lines.length === titleLines.length ? lines : titleLinesOf(lines.join(' ')));
}

// ── Sound ───────────────────────────────────────────────────────────────────────────────────────────────

/** About 3 dB, the smallest change that is clearly heard. */
const VOLUME_STEP = 1.4;

/**
 * Raising 0.5 gives 0.7 and lowering it gives 0.36; `times` replaces the step if given. Callers
 * take an unchanged result to mean that the limit is reached.
 */
function nextVolume(now: number, { change, times }: SayVolume, min: number, max: number): number {
  const wanted = now * (times ?? (change === 'up' ? VOLUME_STEP : 1 / VOLUME_STEP));
  // A volume already below the minimum isn't raised by a request to lower it.
  return roundTo(clamp(wanted, change === 'down' ? Math.min(min, now) : min, max), 2);
}

/**
 * Rounding is needed for comparing with whole percents, since 0.29 * 100 is slightly less than 29.
 */
const percentOf = (volume: number) => Math.round(volume * 100);

/** Sets a volume to what its slider would show. */
function setLevel({ args }: SayStep<'sound-level'>, { clip }: RunContext): Outcome {
  const { sound, percent, change } = args;
  const { sourceVolume: source = 1, bgm, sfx = [] } = clip.design;
  if (sound === 'bgm' && !bgm) return { why: WHY_TEXTS.noMusic };
  if (sound === 'sfx' && sfx.length === 0) return { why: WHY_TEXTS.noEffects };
  // Handled before the limits, because effects can't go below 10%; zero removes them instead.
  if (sound === 'sfx' && percent === 0) return done(DONE_TEXTS.effectsGone, setDesign(clip, { sfx: null }));
  if (percent === 'on')
    return source > 0
      ? { why: WHY_TEXTS.already }
      : done(DONE_TEXTS.soundShown.on, setDesign(clip, { sourceVolume: null }));

  const name = SOUND_NAMES[sound];
  const limits = { source: [0, 2], bgm: [MIN_BGM_VOLUME, MAX_BGM_VOLUME], sfx: [0.1, 2] }[sound].map(
    percentOf,
  );
  if (percent < limits[0]! || percent > limits[1]!) return { why: WHY_TEXTS.levels(name, limits) };
  // Always a list, because there can be several effects, each with its own volume.
  const now = { source: [source], bgm: [bgm?.volume ?? 0], sfx: sfx.map((cue) => cue.volume ?? 1) }[sound];
  const levels = now.map(percentOf);
  // 「50%로 줄여줘」 mustn't raise a volume of 30%.
  const isPast = levels.find((level) => (change === 'down' ? level < percent : change && level > percent));
  // Compared with undefined because a level of 0 is a valid find.
  if (isPast !== undefined) return { why: WHY_TEXTS.levelNow(name, isPast) };
  if (levels.every((level) => level === percent)) return { why: WHY_TEXTS.already };
  const volume = percent / 100;
  // All three patches are built before one is picked, so `bgm` must be guarded even when another
  // sound was named. A source volume of 100% is stored as null, the default.
  const design: Patch<Design> = {
    source: { sourceVolume: volume === 1 ? null : volume },
    bgm: { bgm: bgm && { ...bgm, volume } },
    sfx: { sfx: sfx.map((cue) => ({ ...cue, volume })) },
  }[sound];
  const isOff = sound === 'source' && percent === 0;
  return done(isOff ? DONE_TEXTS.soundShown.off : DONE_TEXTS.level(name, percent), setDesign(clip, design));
}

const atLimit = ({ change }: SayVolume): Outcome => ({
  why: change === 'up' ? WHY_TEXTS.most : WHY_TEXTS.least,
});

/**
 * `satisfies` checks each runner against the step of its own intent and keeps the exact keys.
 * Intents may lack a runner.
 */
export const SAY_RUNNERS = {
  'trim-edge': trim,
  'range-cut': cutOut,
  speed: setSpeed,
  'source-rotate': rotate,
  'title-size': ({ args }, context) => resize('title', args.change, context),
  'caption-size': ({ args }, context) => resize('caption', args.change, context),
  'caption-move': moveCaptions,
  'caption-show': showCaptions,
  'title-show': showTitle,
  'title-set': ({ args }, { clip }) => writeTitle(clip, titleLinesOf(args.text.trim())),
  'title-replace': replaceInTitle,
  noise: (_, { clip }) => done(DONE_TEXTS.noise, setDesign(clip, { voiceEnhance: 'clean' })),
  'source-volume'({ args }, { clip }) {
    if (args.part) return { why: WHY_TEXTS.ownMusic };
    const { sourceVolume: now = 1 } = clip.design;
    // A muted source that is asked to be louder starts at 0.1, because multiplying 0 alone would
    // leave it silent.
    const sourceVolume = nextVolume(now, args, 0.1, 2);
    const line = DONE_TEXTS.volume(SOUND_NAMES.source, args.change === 'up', Math.round(sourceVolume * 100));
    return sourceVolume === now ? atLimit(args) : done(line, setDesign(clip, { sourceVolume }));
  },
  'bgm-volume'({ args }, { clip }) {
    const { bgm } = clip.design;
    if (!bgm) return { why: WHY_TEXTS.noMusic };
    const volume = nextVolume(bgm.volume, args, MIN_BGM_VOLUME, MAX_BGM_VOLUME);
    const line = DONE_TEXTS.volume(SOUND_NAMES.bgm, args.change === 'up');
    // The patch replaces the whole `bgm` value, so its other fields are copied along.
    return volume === bgm.volume ? atLimit(args) : done(line, setDesign(clip, { bgm: { ...bgm, volume } }));
  },
  'bgm-remove'({ text }, { clip }) {
    // 「원본 음악 빼줘」 asks to remove music from the source, so the music that the user added must stay.
    if (findTargets(plainOf(text)).targets.includes('source-music')) return { why: WHY_TEXTS.ownMusic };
    return clip.design.bgm
      ? done(DONE_TEXTS.musicGone, setDesign(clip, { bgm: null }))
      : { why: WHY_TEXTS.noMusic };
  },
  'sfx-volume'({ args }, { clip }) {
    const { sfx: cues = [] } = clip.design;
    if (cues.length === 0) return { why: WHY_TEXTS.noEffects };
    // Each effect is scaled from its own volume, so 1 and 0.5 become 1.4 and 0.7 and keep their
    // balance until one meets a limit.
    const sfx = cues.map((cue) => ({ ...cue, volume: nextVolume(cue.volume ?? 1, args, 0.1, 2) }));
    // Refused only if no effect changes; one that is at its limit doesn't hold back the others.
    if (sfx.every(({ volume }, at) => volume === (cues[at]!.volume ?? 1))) return atLimit(args);
    return done(DONE_TEXTS.volume(SOUND_NAMES.sfx, args.change === 'up'), setDesign(clip, { sfx }));
  },
  'sound-level': setLevel,
} satisfies { [Name in SayIntent]?: (step: SayStep<Name>, context: RunContext) => Outcome };
