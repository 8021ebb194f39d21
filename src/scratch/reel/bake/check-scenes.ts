/** Copies the scenes of a bake field by field, and accepts only ordinary pictures and videos from the flow's folder. */
import { join } from 'node:path';
import { eachLimit } from '#kit/each-limit.ts';
import { hasRefused } from '#kit/process/run-process.ts';
import { pictureColours, toDrawingColours } from '#media/ffmpeg/picture-colours.ts';
import { plainPictureFilters } from '#media/ffmpeg/plain-picture.ts';
import { failed } from '#shared/answer.ts';
import { finiteNumber } from '#shared/numbers.ts';
import { asRecord, listOf, textUpTo } from '#shared/record.ts';
import type { BakeAnswer } from '#shared/scratch/bake.ts';
import { MATERIAL_KINDS, type MaterialKind, PHOTO_KINDS, SCENE_ROLES } from '#shared/scratch/plan.ts';
import { scratchFileIn } from '../../intake/flow-files.ts';
import { checkMaterial, listHead, readHead } from '../../run/materials/material-gate.ts';
import type { CutScene } from '../cuts/cutter.ts';
import type { VideoLook } from '../graph/reel-graph.ts';
import { cardFont } from '../graph/word-card.ts';
import { isPictureKind, isVideoKind } from '../reel-scene.ts';
import type { BakeJob } from './types.ts';

const LANES = 4;
/** None of these formats can refer to other files. */
const PROBED_FORMATS = 'mov,png_pipe,jpeg_pipe,webp_pipe,gif,image2';
/**
 * Seconds. `max` is the latest clip end that is accepted, and `unknown` replaces an end that is
 * missing, invalid or 0.
 */
const CLIP_SECONDS = { max: 60, unknown: 6 } as const;
const LEADS_MAX = 3;

type Loose = Record<string, unknown>;
type Refusal = Extract<BakeAnswer, { ok: false }>;

/**
 * Returns the matching word from the list, or undefined. The strict comparison converts nothing.
 */
const oneOf = <Word>(words: readonly Word[], value: unknown) => words.find((word) => word === value);
/**
 * Both bounds are included. NaN fails the comparisons and gives undefined, as text does.
 */
const within = (value: unknown, min: number, max: number) =>
  typeof value === 'number' && value >= min && value <= max ? value : undefined;
const wholeWithin = (value: unknown, min: number, max: number) =>
  Number.isInteger(value) ? within(value, min, max) : undefined;

/**
 * Accepts 1 to 120 ASCII letters, digits, underscores, dots and hyphens. Anything else is dropped,
 * not shortened. Spare photos go through the same rule.
 */
export const originOf = (value: unknown): string | undefined =>
  typeof value === 'string' && /^[\w.-]{1,120}$/.test(value) ? value : undefined;

/**
 * Picks the fields that belong to the kind, so a card can't bring a clip and a picture can't bring
 * a word. The last return serves the kinds that no earlier line has handled.
 */
function materialFields(kind: MaterialKind, given: Loose): Partial<CutScene> {
  if (kind === 'card') return { color: textUpTo(given.color, 7), word: textUpTo(given.word, 40) };
  if (isPictureKind(kind)) return { motion: wholeWithin(given.motion, 1, 4) };
  if (kind === 'video') return {};
  // An end of 12.5 is kept. An end of 75 is out of range and 0 is falsy, so both become 6.
  const end = within(asRecord(given.clip)?.end, 0, CLIP_SECONDS.max) || CLIP_SECONDS.unknown;
  return { clip: { start: 0, end }, focus: within(given.focus, 0, 1) };
}

/** Reads the fields that control the cuts. Invalid fields are dropped. */
function cutFields(kind: MaterialKind, given: Loose, index: number, last: number): Partial<CutScene> {
  const scene = wholeWithin(asRecord(given.mention)?.scene, 0, last);
  const at = within(asRecord(given.mention)?.at, 0, 1);
  // Scene 0 can't be listed, because it is the one that holds the lead. With four scenes `last` is
  // 3, and [0, 2, 5, 3] becomes [2, 3]. Duplicates stay.
  const leads = listOf(asRecord(given.lead)?.scenes).flatMap((each) => wholeWithin(each, 1, last) ?? []);
  return {
    photoKind: kind === 'photo' ? oneOf(PHOTO_KINDS, given.photoKind) : undefined,
    role: oneOf(SCENE_ROLES, given.role),
    mention: scene === undefined || at === undefined ? undefined : { scene, at },
    lead: index === 0 && leads.length > 0 ? { scenes: leads.slice(0, LEADS_MAX) } : undefined,
    priced: given.priced === true || undefined,
    carded: given.carded === true || undefined,
    titled: given.titled === true || undefined,
    echoes: given.echoes === true || undefined,
    origin: originOf(given.origin),
    menuFrom: kind === 'card' ? wholeWithin(given.menuFrom, 0, last) : undefined,
  };
}

/**
 * Returns ffprobe's facts about a picture or video, or null for a file that must not be passed to ffmpeg. Rejects when
 * ffprobe was stopped, because the scene would otherwise lose a good picture to a card.
 */
async function gatedStream(path: string, kind: MaterialKind, { run }: BakeJob): Promise<Loose | null> {
  // A file that can't be read is refused like an unsuitable one. The head is tested first, so a
  // file refused by it never reaches ffprobe.
  const head = await readHead(path).catch(() => null);
  if (!head || listHead(head)) return null;
  const args = ['-v', 'error', '-print_format', 'json', '-show_format', '-show_streams'];
  // The second handler covers only a failed run. Output that isn't JSON makes the whole function
  // reject.
  const probe = await run('ffprobe', [...args, '-format_whitelist', PROBED_FORMATS, path]).then(
    ({ stdout }) => JSON.parse(stdout),
    (error) => (hasRefused(error) ? null : Promise.reject(error)),
  );
  if (!checkMaterial(isVideoKind(kind) ? 'video' : kind, probe, head).ok) return null;
  return probe.streams.find((stream: Loose) => stream.codec_type === 'video');
}

/** Also stores the properties of a video in `looks`. */
async function checkScene(
  given: Loose,
  index: number,
  last: number,
  looks: Map<string, VideoLook>,
  job: BakeJob,
): Promise<CutScene | Refusal> {
  const { dir, workDir, fontsDir, plain, log } = job;
  const kind = oneOf(MATERIAL_KINDS, given.pick);
  if (!kind || (plain && kind === 'own-video')) return failed('invalid');
  // `kind` and `voice` are set first, and the voice stays null until its file is found below.
  // Nothing from `given` is copied without a check.
  const scene: CutScene = { kind, voice: null, ...materialFields(kind, given) };
  if (!plain) Object.assign(scene, cutFields(kind, given, index, last));

  if (kind !== 'card') {
    const path = await scratchFileIn(dir, given.file);
    if (!path) return failed('missing');
    const stream = await gatedStream(path, kind, job);
    if (!stream) return { ok: false, reason: 'material', scene: index };
    scene.path = path;
    if (isVideoKind(kind)) {
      // Several scenes are checked at once in the same folder, so the index keeps their colour
      // files apart.
      const cubePath = join(workDir, `colours-${index}.cube`);
      const colours = await toDrawingColours(Promise.resolve(pictureColours(stream)), cubePath);
      looks.set(path, { plain: plainPictureFilters(stream), colours });
      // Lengths that are missing or 0 are left out. A stream of 4.2 seconds with a clip end of 6
      // gives 4.2. If neither is known, `clipLength` stays unset.
      const lengths = [finiteNumber(stream.duration), scene.clip?.end].flatMap((length) => length || []);
      if (lengths.length > 0) scene.clipLength = Math.min(...lengths);
    }
  } else if (!plain) {
    // Only the number of missing glyphs is logged, not the word itself.
    const { path, missing } = cardFont(scene.word ?? '', fontsDir);
    scene.fontPath = path;
    if (missing > 0) log('scratch-glyphs', `card ${index} missing ${missing}`);
  }

  // Null and undefined mean a scene without a voice. Any other value must lead to a file in the
  // flow's folder, or the bake is refused.
  if (given.voice !== null && given.voice !== undefined) {
    scene.voice = await scratchFileIn(dir, given.voice);
    if (!scene.voice) return failed('missing');
  }
  return scene;
}

/** When several scenes are invalid, the first one is reported. */
export async function checkScenes(
  givenScenes: readonly unknown[],
  job: BakeJob,
): Promise<{ ok: true; scenes: CutScene[]; looks: Map<string, VideoLook> } | Refusal> {
  const looks = new Map<string, VideoLook>();
  const last = givenScenes.length - 1;
  // An entry that is no object becomes an empty record. It has no `pick`, so it is refused as
  // invalid and doesn't throw.
  const checked = await eachLimit(givenScenes, LANES, (given, index) =>
    checkScene(asRecord(given) ?? {}, index, last, looks, job),
  );
  // Only refusals have an `ok` field, which is how they are told from scenes. The cast below
  // relies on this.
  const refusal = checked.find((each): each is Refusal => 'ok' in each);
  return refusal ?? { ok: true, scenes: checked as CutScene[], looks };
}
