// The pictures that the film takes from elsewhere than the playing source: second cameras, and the cut that goes on
// moving under a dissolve.
import { createMediaProtocolUrl } from '#bridge/media-url.ts';
import { tailFits } from '#editing/cuts/cut-transitions.ts';
import { angleCoversSpan } from '#render/cameras/angle-cover.ts';
import type { SourceSeconds } from '#shared/clocks.ts';
import { mediaSrc } from '#shared/media-src.ts';
import type { CameraAngle, Project } from '#shared/project/project-types.ts';
import { isMoveTransition } from '#timing/segment-transitions.ts';
import { type StageTransitionCut, sourceOfFrame } from '../live-stage.ts';
import { createSideVideo, type SideVideo } from './side-video.ts';

/** So long before a cut ends, the tail is sent to its place. */
const LOOK_AHEAD_SECONDS = 2;

export interface PlayerMoment {
  index: number;
  time: SourceSeconds;
  /** Of the playing source; none while it stands. */
  pace: number | undefined;
}

const srcOf = ({ playbackUrl, path }: CameraAngle) => mediaSrc(playbackUrl ?? createMediaProtocolUrl(path));

export function createOtherPictures(onPicture: () => void) {
  const angleVideos = new Map<string, SideVideo>();
  const tail = createSideVideo(onPicture);
  let cuts: readonly StageTransitionCut[] = [];
  let cameras: (CameraAngle | undefined)[] = [];
  let source = { src: '', seconds: 0 };
  let speed = 1;

  const fits = (index: number) => {
    const [before, cut] = [cuts[index - 1], cuts[index]];
    return before !== undefined && cut !== undefined && tailFits(before, cut, speed, source.seconds);
  };

  return {
    show(project: Project, spans: readonly StageTransitionCut[], clipSpeed: number): void {
      cuts = spans;
      speed = clipSpeed;
      source = {
        src: mediaSrc(project.source?.playbackUrl ?? ''),
        seconds: project.source?.durationSeconds ?? 0,
      };
      cameras = spans.map(({ angle, sourceStart, sourceEnd }) =>
        project.angles?.find(
          ({ path, offset, durationSeconds: length }) =>
            path === angle?.path &&
            offset === angle.offset &&
            angleCoversSpan({
              offset,
              length,
              startSeconds: sourceStart,
              durationSeconds: sourceEnd - sourceStart,
            }),
        ),
      );
      for (const camera of cameras)
        if (camera && !angleVideos.has(camera.id)) angleVideos.set(camera.id, createSideVideo(onPicture));
      const isNeeded =
        cameras.some(Boolean) || spans.some(({ transitionIn }) => isMoveTransition(transitionIn));
      if (!isNeeded) tail.release();
    },

    hasCamera: (index: number) => cameras[index] !== undefined,

    /** The camera's video to draw now. That of the next cut waits at its start, so that it is there at once. */
    syncAngleVideos({ index, time, pace }: PlayerMoment): HTMLVideoElement | null {
      const [now, next] = [cameras[index], cameras[index + 1]];
      let shown: HTMLVideoElement | null = null;
      for (const [id, video] of angleVideos) {
        if (id === now?.id) shown = video.follow(srcOf(now), time + now.offset, pace);
        else if (id === next?.id) video.follow(srcOf(next), cuts[index + 1]!.sourceStart + next.offset);
        else video.pause();
      }
      return shown;
    },

    /** The cut before as it goes on, while `isDissolving`; null while that picture is on its way or doesn't exist. */
    moveTailVideo({ index, time, pace }: PlayerMoment, isDissolving: boolean): HTMLVideoElement | null {
      const cut = cuts[index];
      if (cut && isDissolving && fits(index)) {
        const { sourceStart, rate = 1 } = cut;
        return tail.follow(
          source.src,
          cuts[index - 1]!.sourceEnd + (time - sourceStart) / rate,
          pace && pace / rate,
        );
      }
      if (cut && pace && fits(index + 1) && cut.sourceEnd - time < LOOK_AHEAD_SECONDS * pace)
        tail.follow(source.src, cut.sourceEnd);
      else tail.pause();
      return null;
    },

    /** The last picture of a camera's cut, for a stage that stands still. Such a cut has no tail, so that video is free. */
    lastPictureOf(index: number): HTMLVideoElement | null {
      const [camera, cut] = [cameras[index], cuts[index]];
      return camera && cut
        ? tail.follow(srcOf(camera), sourceOfFrame(cut, cut.sourceEnd - 1 / 60) + camera.offset)
        : null;
    },

    end(): void {
      for (const video of [tail, ...angleVideos.values()]) video.release();
    },
  };
}
