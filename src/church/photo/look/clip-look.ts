/** Examines a clip: its motion and three stills. Also makes a small copy for the preview. */
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { fingerprintFile } from '#projects/fingerprint.ts';
import { withPictureFilters } from '#scratch/intake/videos/video-input.ts';
import { fixedText, roundTo } from '#shared/numbers.ts';
import { IN_STEREO } from '#shared/render/in-stereo.ts';
import { MOTION_FPS, type PhotoLook } from '../../photo-stage/plan/photo-look.ts';
import { discard } from '../files.ts';
import { QUIETLY, timeoutFor } from '../tools.ts';
import { type ClipProbe, probeClip } from './clip-probe.ts';
import {
  FACE_SIDE,
  findFacesIn,
  fitInside,
  jpegOutput,
  type LookSetting,
  PHOTO_LONG_SIDE,
  Refused,
  shortSideAt,
} from './item.ts';
import { measurePicture } from './measure-picture.ts';
import { facesOf, motionSeries, sceneCuts } from './measures.ts';

/** Only this many seconds of a longer clip are examined. */
const VIDEO_MAX_SECONDS = 600;
const MOTION_SHORT_SIDE = 180;
const PROXY_SHORT_SIDE = 360;
/**
 * Places where faces are searched, in shares of the examined length. The middle one is also the clip's still picture.
 */
const STILLS_AT = [0.25, 0.5, 0.75];

interface Clip extends ClipProbe {
  file: string;
  seen: number;
}

const seenInput = ({ seen, file }: Clip) => ['-t', fixedText(seen, 3), '-i', file];

async function measureMotion(clip: Clip, { tools, signal }: LookSetting): Promise<number[]> {
  const chain = `fps=${MOTION_FPS},${shortSideAt(MOTION_SHORT_SIDE)},format=yuv420p,signalstats,metadata=mode=print:key=lavfi.signalstats.YDIF`;
  const args = [
    ...['-hide_banner', '-nostats', '-v', 'info', ...seenInput(clip)],
    ...['-filter_complex', `[0:V:0]${chain}[v]`, '-map', '[v]', '-an', '-f', 'null', '-'],
  ];
  const run = await tools.ffmpeg(args, { signal, timeoutMs: timeoutFor(clip.seen) }).catch(() => null);
  const motion = motionSeries(run?.stderr ?? '');
  if (motion.length === 0) throw new Refused(clip.codec === 'hevc' ? 'hevc-broken' : 'unreadable');
  return motion;
}

function stillArgs(clip: Clip, colours: string, poster: string, stills: string[]): string[] {
  const picture = (side: number) => [...clip.plain, fitInside(side), colours, 'format=yuvj420p'].join(',');
  const graph = [
    ...STILLS_AT.map((_, input) => `[${input}:V:0]${picture(FACE_SIDE)}[still${input}]`),
    `[1:V:0]${picture(PHOTO_LONG_SIDE)}[poster]`,
  ];
  return [
    ...QUIETLY,
    ...STILLS_AT.flatMap((share) => ['-ss', fixedText(share * clip.seen, 3), '-i', clip.file]),
    ...['-filter_complex', graph.join(';')],
    ...stills.flatMap((path, input) => jpegOutput(`still${input}`, 3, path)),
    ...jpegOutput('poster', 2, poster),
  ];
}

function proxyArgs(clip: Clip, colours: string, proxy: string): string[] {
  const chain = [...clip.plain, shortSideAt(PROXY_SHORT_SIDE), colours, 'format=yuv420p'].join(',');
  return [
    ...[...QUIETLY, ...seenInput(clip), '-map', '0:V:0', '-vf', chain],
    ...(clip.hasAudio ? ['-map', '0:a:0', '-c:a', 'aac', '-b:a', '96k', '-af', IN_STEREO] : ['-an']),
    ...[
      '-c:v',
      'libx264',
      '-preset',
      'ultrafast',
      '-crf',
      '30',
      '-movflags',
      '+faststart',
      '-f',
      'mp4',
      proxy,
    ],
  ];
}

async function distinctFaces(stills: string[], setting: LookSetting) {
  const jpegs = await Promise.all(stills.map((path) => readFile(path).catch(() => Buffer.alloc(0))));
  const faces = (await findFacesIn(jpegs, setting)).flatMap(facesOf);
  return [...new Map(faces.map((face) => [JSON.stringify(face), face])).values()];
}

export async function lookVideo(file: string, number: string, setting: LookSetting): Promise<PhotoLook> {
  const { tools, workDir, signal } = setting;
  const pathOf = (end: string) => join(workDir, `clip-${number}${end}`);
  const [poster, proxy] = [pathOf('-poster.jpg'), pathOf('.mp4')];
  const stills = STILLS_AT.map((_, index) => pathOf(`-face-${index + 1}.jpg`));
  try {
    const probe = await probeClip(file, tools, signal);
    const clip = { ...probe, file, seen: Math.min(probe.duration, VIDEO_MAX_SECONDS) };
    const motion = await measureMotion(clip, setting);
    // Some recorders store a length of weeks when they don't know it.
    clip.seen = Math.min(clip.seen, (motion.length + 1) / MOTION_FPS);
    await withPictureFilters({ colours: clip.colours, scale: 'null', dir: workDir }, async (colours) => {
      await tools.ffmpeg(stillArgs(clip, colours, poster, stills), { signal, timeoutMs: timeoutFor(0) });
      await tools.ffmpeg(proxyArgs(clip, colours, proxy), { signal, timeoutMs: timeoutFor(clip.seen) });
    });
    const faces = await distinctFaces(stills, setting);
    const picture = { source: poster, demuxer: 'jpeg_pipe', orientation: 1, alpha: false };
    const { facts } = await measurePicture(picture, number, setting);
    const { width, height, hasAudio, takenAt } = clip;
    const cuts = sceneCuts(motion, MOTION_FPS);
    const video = { duration: roundTo(clip.seen, 3), width, height, hasAudio, motion, cuts, proxy, faces };
    const taken = takenAt?.slice(0, 10) ?? null;
    const named = { id: `p${number}`, file, path: file, fingerprint: await fingerprintFile(file) };
    return { ...facts, ...named, kind: 'video', faces, taken, takenAt, video };
  } catch (error) {
    await discard(proxy);
    throw error;
  } finally {
    await discard(poster, ...stills);
  }
}
