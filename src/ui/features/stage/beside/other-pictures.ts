// Pictures that don't come from the playing source: those of second cameras, and those of a cut that continues during a
// dissolve.
import { createMediaProtocolUrl } from '#bridge/media-url.ts';
import { tailFits } from '#editing/cuts/cut-transitions.ts';
import { showsCut } from '#render/cameras/angle-cover.ts';
import type { SourceSeconds } from '#shared/clocks.ts';
import { mediaSrc } from '#shared/media-src.ts';
import type { CameraAngle, Project } from '#shared/project/project-types.ts';
import { isMoveTransition } from '#timing/segment-transitions.ts';
import { type StageTransitionCut, sourceOfFrame } from '../picture/stage-plan.ts';
import { createSideVideo, type SideVideo } from './side-video.ts';

/** Seconds before a cut's end at which its continuation is prepared. */
const LOOK_AHEAD_SECONDS = 2;

export interface PlayerMoment {
  index: number;
  time: SourceSeconds;
  /** Speed of the playing source; undefined while paused. */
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
      cameras = spans.map((span) =>
        project.angles?.find(
          (camera) =>
            camera.path === span.angle?.path && camera.offset === span.angle.offset && showsCut(camera, span),
        ),
      );
      for (const camera of cameras)
        if (camera && !angleVideos.has(camera.id)) angleVideos.set(camera.id, createSideVideo(onPicture));
      const isNeeded =
        cameras.some(Boolean) || spans.some(({ transitionIn }) => isMoveTransition(transitionIn));
      if (!isNeeded) tail.release();
    },

    hasCamera: (index: number) => cameras[index] !== undefined,

    /** Returns the video of the current camera. The next cut's camera is already waiting at its start. */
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

    /**
     * Returns the previous cut as it continues, while `isDissolving`. Null while that picture is loading or doesn't
     * exist.
     */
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

    /**
     * Returns the last picture of another camera's cut, for a paused stage. Such a cut has no continuation, so that
     * video element is free.
     */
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
