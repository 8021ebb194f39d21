import { join } from 'node:path';
import { isValidId } from '#shared/ids.ts';
import { checkFaces, type FaceCheck } from '#vision/detect/check-faces.ts';
import { createFaceDetectors, type NewFaceDetector } from '#vision/detect/face-detectors.ts';
import { createFrameGrabber, type FrameGrabber } from '#vision/detect/frame-grabber.ts';
import { createModelDetector } from '#vision/detect/model-detector.ts';
import { createOutlineDetector } from '#vision/detect/outline-heads.ts';
import { createFaceDetector } from '#vision/detect/page-detector.ts';
import type { PersonSegmenter } from '#vision/masks/person-segmenter.ts';
import { createLookRequests } from '#vision/track/look-requests.ts';
import { createTrackRequest } from '#vision/track/track-request.ts';
import type { Concern } from '../concerns.ts';
import type { Core } from '../core.ts';

/** This value of `QX_FACE_MODEL` lets tests run without any faces. */
const NO_FACES = 'off';
/** How long the segmenter's window stays open for the next frame, in milliseconds. */
const NEXT_FRAME_MS = 5000;

export interface FaceFinders {
  /** The caller must dispose of the detector, and use it inside `heavyFinderTurn` for more than a few frames. */
  newFaceDetector: NewFaceDetector;
  checkFaces(check: Omit<FaceCheck, 'makeDetector'>): Promise<boolean | null>;
  grabber: FrameGrabber;
}

/** Finds the faces in a source. Needs the source library. */
export function buildFaces(core: Core): Concern {
  const { shell, slots, env, queues } = core;
  const { heavyFinderTurn, analyzingFaceIds, faceTrackControllers } = queues;
  const newOutlineDetector = (kind: 'look' | 'picture') =>
    createOutlineDetector((...frames) => {
      const search = (segmenter: Pick<PersonSegmenter, 'segment'>) =>
        segmenter.segment(...frames).finally(() => queues.keepPersonSegmenter(NEXT_FRAME_MS));
      return kind === 'look' ? search(queues.sharedPersonSegmenter()) : slots.withPersonSegmenter(search);
    });
  const newFaceDetector = createFaceDetectors({
    platform: process.platform,
    ownModelPath: env.QX_FACE_MODEL,
    shippedDirs: [...(shell.isPackaged ? [shell.resourcesDir] : []), shell.appDir].map((dir) =>
      join(dir, 'assets', 'face-model'),
    ),
    modelsDir: core.inUserData('models'),
    newPageDetector: () => createFaceDetector(shell, join(shell.appDir, 'ui', 'blank.html')),
    newModelDetector: (modelPath) =>
      createModelDetector(join(shell.appDir, 'core', 'face-worker.mjs'), modelPath),
    ...(env.QX_FACE_MODEL !== NO_FACES && { newOutlineDetector }),
  });
  const grabber = createFrameGrabber(() => core.resolveMediaBinary('ffmpeg'));
  slots.faces = {
    newFaceDetector,
    checkFaces: (check) => checkFaces({ ...check, makeDetector: newFaceDetector }),
    grabber,
  };
  core.removalFollowers.add(({ id }) => faceTrackControllers.get(id)?.abort());
  const services = {
    isTimelineSourceAllowed: slots.sourceLibrary.isTimelineSourceAllowed,
    newFaceDetector,
    grabber,
    heavyFinderTurn,
    analyzingFaceIds,
    faceTrackControllers,
  };

  return {
    register({ registerTrustedShortsHandle: handle }) {
      const { analyze, people, upright } = createLookRequests(services);
      handle('qx:shorts:faces:analyze', analyze);
      handle('qx:shorts:faces:people', people);
      handle('qx:shorts:faces:upright', upright);
      handle('qx:shorts:faces:track', createTrackRequest(services));
      handle('qx:shorts:faces:track-cancel', (_event, payload) => {
        const hand = faceTrackControllers.get(isValidId(payload?.projectId) ? payload.projectId : '');
        hand?.abort();
        return hand ? { ok: true } : { ok: false };
      });
    },
    stop() {
      for (const hand of faceTrackControllers.values()) hand.abort();
    },
  };
}
