import { open, stat } from 'node:fs/promises';
import { ProcessFailure } from '#kit/process/run-process.ts';
import type { MediaProbe } from '#media/ffmpeg/media-probe.ts';
import { mp4AtomOrderOf, mp4MissingShareOf } from '#media/mp4-boxes.ts';
import { isUnstarted } from '#shared/fail-codes.ts';
import { assertVideoExtension, UNSUPPORTED_VIDEO } from '#shared/limits.ts';
import { MIN_SEGMENT_SECONDS } from '#shared/project/project-types.ts';
import type { MediaInfo } from '#shared/render/render-types.ts';

/** Messages for the user that explain why a video can't be imported. */
export const VIDEO_FAULTS = {
  unsupported: UNSUPPORTED_VIDEO,
  missing: '파일이 그 자리에 없어서 가져오지 못했어요.',
  forbidden: '이 파일을 열 권한이 없어서 가져오지 못했어요.',
  notAllowed:
    '이 폴더를 읽는 것을 macOS가 막고 있어요. 시스템 설정의 「개인정보 보호 및 보안 > 파일 및 폴더」에서 허용한 뒤 다시 넣어 주세요.',
  writing: '다른 프로그램이 아직 저장하고 있는 영상이라, 다 끝난 뒤에 다시 넣어 주세요.',
  cutOff: '중간에 끊긴 영상이라 열 수 없으니, 원본을 끝까지 복사한 뒤 다시 넣어 주세요.',
  damaged: '파일이 손상되어 영상을 읽을 수 없어요.',
  noPicture: '화면 없이 소리만 있는 파일이라 쇼츠를 만들 수 없어요.',
  noLength: '길이를 알 수 없는 영상이라 쇼츠를 만들 수 없어요.',
  undecoded: '이 컴퓨터의 FFmpeg가 풀 수 없는 방식으로 만든 영상이에요. MP4(H.264)로 바꿔서 넣어 주세요.',
  undecodedSound:
    '이 컴퓨터의 FFmpeg가 풀 수 없는 방식으로 소리를 담은 영상이에요. 소리를 AAC로 바꿔서 넣어 주세요.',
  damagedInside: '중간부터 손상된 영상이라 끝까지 읽을 수 없어요. 원본을 다시 복사해서 넣어 주세요.',
  unreachable: '파일이 있는 드라이브를 읽지 못했어요. 연결을 확인한 뒤 다시 넣어 주세요.',
  tooShort: '너무 짧은 영상이라 쇼츠를 만들 수 없어요.',
  noFfmpeg: '영상을 열려면 FFmpeg가 필요해요. 홈 화면의 안내대로 설치한 뒤 다시 넣어 주세요.',
  noSpace: '저장 공간이 모자라서 영상을 가져오지 못했어요.',
} as const;

const SYSTEM_FAULTS: Readonly<Record<string, string>> = {
  ENOENT: VIDEO_FAULTS.missing,
  EACCES: VIDEO_FAULTS.forbidden,
  // On macOS this code means that the user has not given the application access to the folder.
  EPERM: process.platform === 'darwin' ? VIDEO_FAULTS.notAllowed : VIDEO_FAULTS.forbidden,
  // Windows locks a file while a program is writing it.
  EBUSY: VIDEO_FAULTS.writing,
  // A drive was removed, or a network folder is no longer available.
  EIO: VIDEO_FAULTS.unreachable,
  ENODEV: VIDEO_FAULTS.unreachable,
  ENXIO: VIDEO_FAULTS.unreachable,
  ENOTCONN: VIDEO_FAULTS.unreachable,
  ESTALE: VIDEO_FAULTS.unreachable,
  EHOSTDOWN: VIDEO_FAULTS.unreachable,
  EISDIR: VIDEO_FAULTS.unsupported,
  ENOSPC: VIDEO_FAULTS.noSpace,
  EDQUOT: VIDEO_FAULTS.noSpace,
};

export type VideoProbe = Pick<
  MediaProbe,
  'probeMediaPath' | 'decodesPicture' | 'decodesSound' | 'isDamagedInside'
>;

/**
 * The share of a video that may be missing. Some recorders always leave out less than this, and their videos play to
 * the end.
 */
const MISSING_SHARE = 0.01;
/** Programs that record or copy a file write to it more often than this, in milliseconds. */
const WRITING_MS = 10_000;
const PROBE_TIMEOUT_MS = 30_000;

/** Replaces a system error by a message for the user, if there is one for it. */
export function inPlainWords(error: unknown): unknown {
  const fault = SYSTEM_FAULTS[(error as NodeJS.ErrnoException | null)?.code ?? ''];
  return fault ? new Error(fault, { cause: error }) : error;
}

/**
 * Throws for a file that can't become a source, before it is copied. Returns the facts from ffprobe, or null when it
 * took too long.
 */
export async function checkVideo(path: string, probe: VideoProbe): Promise<MediaInfo | null> {
  assertVideoExtension(path);
  const file = await stat(path);
  if (!file.isFile()) throw new Error(VIDEO_FAULTS.unsupported);
  // Opening the file first detects missing permissions, which ffprobe would report as a damaged file.
  await (await open(path)).close();
  const cutOff = () =>
    new Error(Date.now() - file.mtimeMs < WRITING_MS ? VIDEO_FAULTS.writing : VIDEO_FAULTS.cutOff);

  let info: MediaInfo;
  try {
    info = await probe.probeMediaPath(path, { timeoutMs: PROBE_TIMEOUT_MS });
  } catch (error) {
    // Without its length and size, the video would open as an empty clip.
    if (isUnstarted(error)) throw new Error(VIDEO_FAULTS.noFfmpeg, { cause: error });
    const hasRun = error instanceof ProcessFailure && typeof error.code === 'number';
    if (!hasRun) return null;
    const order = await mp4AtomOrderOf(path);
    const isCut = file.size === 0 || (order.includes('mdat') && !order.includes('moov'));
    throw isCut ? cutOff() : new Error(VIDEO_FAULTS.damaged, { cause: error });
  }
  if (!info.width || !info.height) throw new Error(VIDEO_FAULTS.noPicture);
  if ((await mp4MissingShareOf(path)) > MISSING_SHARE) throw cutOff();
  if (info.durationSeconds === null) throw new Error(VIDEO_FAULTS.noLength);
  if (info.durationSeconds < MIN_SEGMENT_SECONDS) throw new Error(VIDEO_FAULTS.tooShort);
  const limit = { timeoutMs: PROBE_TIMEOUT_MS };
  const [hasPicture, hasSound, isDamaged] = await Promise.all([
    probe.decodesPicture(path, limit).catch(() => true),
    !info.hasAudio || probe.decodesSound(path, limit).catch(() => true),
    probe.isDamagedInside(path, limit).catch(() => false),
  ]);
  if (!hasPicture) throw new Error(VIDEO_FAULTS.undecoded);
  if (!hasSound) throw new Error(VIDEO_FAULTS.undecodedSound);
  if (isDamaged) throw new Error(VIDEO_FAULTS.damagedInside);
  return info;
}

/** Returns what is wrong with the content of a video that is already in use; null when nothing is found. */
export async function videoFaultOf(path: string, probe: VideoProbe): Promise<Error | null> {
  const texts: readonly string[] = Object.values(VIDEO_FAULTS);
  return checkVideo(path, probe).then(
    () => null,
    (error) => (texts.includes(error.message) ? error : null),
  );
}
