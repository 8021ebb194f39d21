// Makes films, and what the stage is told, without the application. The videos' colours tell which part of the source a
// pixel shows, and which of its frames.
import { execFileSync } from 'node:child_process';
import { existsSync, mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { basename, join } from 'node:path';
import sharp from 'sharp';
import { createSoundMeasures } from '#audio/sound-measures.ts';
import { measuredFontsIn } from '#captions/caption-font-metrics.ts';
import { resolveCaptionFontOverride } from '#captions/caption-font-override.ts';
import { sourceMeasures } from '#editing/proposals/new-project.ts';
import { createPersonBlurOptions } from '#layers/person-blur/person-blur-options.ts';
import { createMediaProbe } from '#media/ffmpeg/media-probe.ts';
import { inScreenColours } from '#media/pictures/upright.ts';
import { FONT_PRESET_ORDER } from '#media/shorts-font-presets.ts';
import { listUserFonts } from '#media/user-fonts.ts';
import { createFileRender, type FileRenderServices } from '#render/encode/render-file.ts';
import { createBrandDrawing } from '#render/picture/brand-drawing.ts';
import { createRenderPlanner } from '#render/render-plan.ts';
import { createSourceOptions } from '#render/source-options.ts';
import { PLAIN_PLAN, PLAIN_RENDER } from '#render/testing/plain-services.ts';
import { FINAL_FRAME_RATE } from '#shared/limits.ts';
import type { CameraAngle, ProjectSource } from '#shared/project/project-types.ts';
import { createAssBuilder, createAssWriter } from '#subtitles/document/write-ass.ts';
import { createStageCaptions } from '#subtitles/stage/stage-captions.ts';
import { maskFrameStarts, readPersonMaskMetas } from '#vision/masks/mask-files.ts';
import { framePtsArgs, frameTimesFrom } from '#vision/masks/mask-recipe.ts';
import type { StoredMask } from '#vision/masks/person-mask.ts';
import { writeDiscMask } from '#vision/testing/disc-mask.ts';
import { copyFonts } from '../../scripts/fonts.mjs';
import { type ClipMedia, SOURCE_SECONDS } from './any-clip.ts';

/** The colours of a video's pixels in BT.601: brightness tells the frame, the others the place. */
export const FRAME_LIGHT = { from: 60, step: 2, frames: 80 };
export const PLACE_COLOUR = { from: 40, range: 176 };
/** The last two are taken from pictures with a colour profile. */
export const PICTURE_COLOURS: Readonly<Record<string, string>> = {
  'teal.png': '#008080',
  'gold.png': '#ffd700',
  'phone.png': '#c83c28',
  'print.jpg': '#527243',
};
/** Colours for print are darker on a screen. */
const PRINTED = '#5a7850';
/** A person walks through the middle of every source, as an ellipse whose place is the same in upright pictures. */
export const PERSON = { width: 160, height: 90, radius: 0.25 };
/** The person's place in a frame of the source, as a share of its width. */
export const personAcross = (frame: number) => 0.5 + 0.25 * Math.cos((2 * Math.PI * frame) / 50);
/** The uneven source lacks these frames of each second, as a recorded screen does while nothing moves. */
const HELD = { first: 10, last: 19 };
/** The second camera shows its picture from right to left. */
const ACROSS = { source: 'X/W', camera: '(1-X/W)' };

/**
 * Returns the frame that a source shows in place of one that it lacks. Null where it changes to another one within so
 * many frames, since that can't be told exactly.
 */
export function heldFrame(path: string, frame: number, near: number): number | null {
  const at = frame % FINAL_FRAME_RATE;
  if (basename(path) !== 'uneven.mp4' || at < HELD.first) return frame;
  if (Math.abs(at - HELD.last - 0.5) <= near + 1) return null;
  return at <= HELD.last ? frame - at + HELD.first - 1 : frame;
}

export type FilmWorld = Awaited<ReturnType<typeof createFilmWorld>>;

/** A folder can be used again, which saves making its files. */
const run = (...args: string[]) => {
  if (!existsSync(args.at(-1)!)) execFileSync('ffmpeg', ['-v', 'error', ...args]);
};

/** Each sound has its own pitch in hertz, and the source another one in each second. */
export const PITCHES = {
  music: 300,
  voice: [1000, 1100, 1200, 1300, 1400],
  narration: 1900,
  effect: 2500,
} as const;
const OVERTONES = [0, 120, 240];
const SOURCE_AMPLITUDE = 0.2;
const AMPLITUDE = 0.125;
export const SOUNDS = {
  /** The amplitude of each pitch of a sound other than the source's. */
  other: AMPLITUDE,
  narrationSeconds: 3,
  narrationLevel: (20 * Math.log10(AMPLITUDE * Math.sqrt(OVERTONES.length / 2)) + 50) / 40,
  effectSeconds: 0.4,
};

const wave = (hertz: number | string, amplitude = AMPLITUDE) => `${amplitude}*sin(2*PI*${hertz}*t)`;
const sound = (seconds: number, ...channels: string[]) => [
  ...['-f', 'lavfi', '-i', `aevalsrc='${channels.join('|')}':s=48000:d=${seconds}`],
];
/** Words last half a second and begin every second, as in the transcript. */
const SPEECH = sound(
  SOURCE_SECONDS,
  `${wave('(1000+100*mod(floor(t)\\,5))', SOURCE_AMPLITUDE)}*lt(mod(t\\,1)\\,0.5)`,
);
/** It pulsates like a voice, whose peaks lower the other sounds. */
const NARRATION = sound(
  SOUNDS.narrationSeconds,
  OVERTONES.map((higher) => wave(PITCHES.narration + higher)).join('+'),
);

/** Returns the pitch and amplitude of a source's sound. Browsers play the centre of surround sound more quietly. */
export function spokenAt(path: string | undefined, seconds: number) {
  const amplitude = path?.endsWith('broadcast.mkv') ? SOURCE_AMPLITUDE * Math.SQRT1_2 : SOURCE_AMPLITUDE;
  return {
    pitch: PITCHES.voice[Math.floor(seconds) % PITCHES.voice.length]!,
    amplitude: seconds % 1 < 0.5 ? amplitude : 0,
  };
}

const PAUSES = Array.from({ length: SOURCE_SECONDS }, (_, second) => ({
  startSeconds: second + 0.5,
  endSeconds: second + 1,
}));

/** Many key frames, since single moments of the videos are read. */
const CODEC = ['-preset', 'veryfast', '-crf', '8', '-g', '10'];

/** Ticks of the clock of the uneven source in a frame. */
const TICKS = 512;

function makeVideos(folder: string) {
  const { from, step, frames } = FRAME_LIGHT;
  const pattern = (across: string) =>
    [
      `color=s=160x90:r=30:d=${SOURCE_SECONDS},format=yuv420p`,
      `geq=lum='${from}+${step}*mod(N,${frames})':cb='${PLACE_COLOUR.from}+${PLACE_COLOUR.range}*${across}':cr='${PLACE_COLOUR.from}+${PLACE_COLOUR.range}*Y/H'`,
      'scale=640:360',
    ].join();
  const make = (name: string, across: string) => {
    const path = join(folder, name);
    const sources = ['-f', 'lavfi', '-i', pattern(across), ...SPEECH];
    run(...sources, ...CODEC, path);
    return path;
  };
  const wide = make('wide.mp4', ACROSS.source);
  const changed = (name: string, ...args: string[]) => {
    const path = join(folder, name);
    run(...args, path);
    return path;
  };
  // Phones store an upright picture lying on its side.
  const lying = changed('lying.mp4', '-i', wide, '-vf', 'scale=360:640,setsar=1,transpose=clock', ...CODEC);
  return {
    wide,
    camera: make('camera.mp4', ACROSS.camera),
    upright: changed('upright.mp4', '-i', lying, '-metadata:s:v:0', 'rotate=90', '-c', 'copy'),
    silent: changed('silent.mp4', '-i', wide, '-an', '-c', 'copy'),
    old: changed('old.mp4', '-i', wide, '-vf', 'scale=480:360,setsar=4/3', ...CODEC),
    full: changed('full.mp4', '-i', wide, '-vf', 'scale=out_range=pc,format=yuvj420p', ...CODEC),
    uneven: changed(
      'uneven.mp4',
      ...['-i', wide, '-vf', `select='not(between(mod(n,${FINAL_FRAME_RATE}),${HELD.first},${HELD.last}))'`],
      ...['-fps_mode', 'vfr', '-video_track_timescale', String(TICKS * FINAL_FRAME_RATE), ...CODEC],
    ),
    // A recorded broadcast has few key frames and six channels.
    broadcast: changed('broadcast.mkv', '-i', wide, ...CODEC, '-g', '250', '-c:a', 'ac3', '-ac', '6'),
  };
}

/** Makes the masks of the person for all sources, which differ only in the times of their frames. */
async function makeMasks(folder: string, paths: readonly string[]): Promise<StoredMask[]> {
  const range = { start: 0, end: SOURCE_SECONDS };
  const frames = SOURCE_SECONDS * FINAL_FRAME_RATE;
  const lost = HELD.last - HELD.first + 1;
  const left = FINAL_FRAME_RATE - lost;
  const frameLeft = `(N+${lost}*(floor(N/${left})+gte(mod(N,${left}),${HELD.first})))`;
  const make = async (name: string, frame: string, count: number) => {
    const dir = join(folder, name);
    const mask = { ...range, ...PERSON, fps: FINAL_FRAME_RATE, fingerprint: name, frames: count };
    if (!existsSync(dir)) writeDiscMask(dir, mask, `W*(0.5+0.25*cos(2*PI*${frame}/50))`);
    return (await readPersonMaskMetas(dir))[0]!;
  };
  const even = await make('masks', 'N', frames);
  const uneven = await make('masks-uneven', frameLeft, (frames * left) / FINAL_FRAME_RATE);
  return paths.map((path) => {
    const mask = basename(path) === 'uneven.mp4' ? uneven : even;
    const packets = execFileSync('ffprobe', framePtsArgs(path, range), { encoding: 'utf8' });
    return { ...mask, fingerprint: path, ...frameTimesFrom(JSON.parse(packets), range, mask.frames)! };
  });
}

/** `folder` keeps the made files until the caller deletes it. */
export async function createFilmWorld(folder: string) {
  mkdirSync(folder, { recursive: true });
  const file = (name: string, ...args: string[]) => {
    run(...args, join(folder, name));
    return join(folder, name);
  };
  const picture = (name: string, size: string) =>
    file(
      name,
      '-f',
      'lavfi',
      '-i',
      `color=${PICTURE_COLOURS[name]}:s=${size},format=rgb24`,
      '-frames:v',
      '1',
    );
  /** A picture with a colour profile, as the library stores it. */
  const withProfile = async (name: string, profile: string, background = PICTURE_COLOURS[name]!) => {
    const path = join(folder, name);
    const drawn = sharp({ create: { width: 200, height: 200, channels: 3, background } });
    const format = name.endsWith('.jpg') ? 'jpeg' : 'png';
    const taken = await drawn.withIccProfile(profile).toFormat(format, { quality: 95 }).toBuffer();
    writeFileSync(path, (await inScreenColours(taken))!);
    return path;
  };
  const resolveMediaBinary = (program: string) => program;
  const probe = createMediaProbe(resolveMediaBinary);
  const { camera, ...sources } = makeVideos(folder);
  const masks = await makeMasks(folder, Object.values(sources));
  const sourceOf = async (path: string): Promise<ProjectSource> => {
    const info = await probe.sourceMediaInfo(path);
    const silent = info?.hasAudio ? {} : { silent: true as const };
    return { path, name: '김밥.mp4', ...sourceMeasures(info), fingerprint: 'f', playbackUrl: '', ...silent };
  };
  const fontsDir = join(folder, 'fonts');
  await copyFonts(fontsDir);
  const families = listUserFonts({ dir: fontsDir }).flatMap(({ family }) => family ?? []);

  const dot =
    'color=white:s=120x120:r=25:d=0.4[ground];color=red:s=40x40:r=25[dot];[ground][dot]overlay=x=t*200:y=40:shortest=1';
  const media: ClipMedia = {
    sources: await Promise.all(Object.values(sources).map(sourceOf)),
    camera: {
      id: 'camera',
      path: camera,
      name: '카메라 2',
      offset: 0.5,
      durationSeconds: SOURCE_SECONDS,
      width: 640,
      height: 360,
    } satisfies CameraAngle,
    pictures: [
      picture('teal.png', '300x200'),
      picture('gold.png', '200x300'),
      await withProfile('phone.png', 'p3'),
      await withProfile('print.jpg', 'cmyk', PRINTED),
    ],
    sticker: {
      path: file('dot.png', '-f', 'lavfi', '-i', dot, '-f', 'apng'),
      animated: { frames: 10, fps: 25, seconds: 0.4 },
    },
    video: file('scene.mp4', '-f', 'lavfi', '-i', 'testsrc2=s=320x180:r=24:d=4', '-pix_fmt', 'yuv420p'),
    speech: file('speech.mp3', ...NARRATION),
    music: file('music.mp3', ...sound(7, wave(PITCHES.music))),
    sounds: ['pop', 'whoosh'],
    fonts: { presets: [...FONT_PRESET_ORDER], families },
  };

  const effect = file(
    'effect.wav',
    ...sound(SOUNDS.effectSeconds, wave(PITCHES.effect), wave(PITCHES.effect)),
  );

  const getRenderFontsDir = () => fontsDir;
  const fontOverride: FileRenderServices['resolveCaptionFontOverride'] = (payload) =>
    resolveCaptionFontOverride(payload, families);
  const brandMark = createBrandDrawing(getRenderFontsDir);
  const buildAssDocument = createAssBuilder({
    fonts: measuredFontsIn(fontsDir),
    fontFamilies: () => families,
    brandRow: brandMark,
  });
  const createShortsRenderPlan = createRenderPlanner({
    ...PLAIN_PLAN,
    ...probe,
    ensureSilenceMap: async () => PAUSES,
    angleFile: (angle) => angle,
    narration: {
      ensureNarrationFile: async () => 'ok',
      isNarrationPathAllowed: (path): path is string => typeof path === 'string',
    },
    isBrandMarkPathAllowed: () => true,
    resolveCaptionFontOverride: fontOverride,
  });
  const services: FileRenderServices = {
    ...PLAIN_RENDER,
    ensureAudioLevels: createSoundMeasures({ ...probe, resolveMediaBinary }).ensureAudioLevels,
    resolveMediaBinary,
    probe,
    personBlurOptions: createPersonBlurOptions({
      fingerprintFile: async (path) => path,
      probeSource: probe.decodedPicture,
      readMasks: async () => masks,
      maskFrameStarts,
      log: (kind, message) => console.log(kind, message),
    }),
    getRenderFontsDir,
    brandMark,
    resolveCaptionFontOverride: fontOverride,
    createShortsRenderPlan,
    writeAssSubtitles: createAssWriter(buildAssDocument),
    createShortsTempDir: async () => mkdtempSync(join(folder, 'job-')),
    dropRenderTempDir: async (dir) => rmSync(dir, { recursive: true }),
    withShortRender: (render) => render(),
    pickAttachedVideo: (video) => video?.path ?? null,
    resolveBgmTrackReady: async (path) => ({ track: { id: 'music', label: '음악', path }, failed: false }),
    getSfxFilePath: () => effect,
  };
  const computeStageCaptions = createStageCaptions({
    createShortsRenderPlan,
    resolveCaptionFontOverride: fontOverride,
    buildAssDocument,
    brandMark,
    sourceOptions: createSourceOptions(probe),
    secondsAroundBody: async () => 0,
    stageTextWidthOf: () => () => null,
  });
  return {
    folder,
    media,
    services,
    buildAssDocument,
    computeStageCaptions,
    renderFilm: createFileRender(services),
  };
}
