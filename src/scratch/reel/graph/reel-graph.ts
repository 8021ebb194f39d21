/** Collects the inputs and lines of a reel's filter graph, and provides the filters that all kinds of scenes share. */
import type { Box } from '#geometry/crop-framing.ts';
import type { PictureFit, VideoShot } from '#shared/scratch/shots.ts';
import { videoInput } from '../../intake/videos/video-input.ts';
import type { ZoomExpr } from '../moves/move-expr.ts';
import { BANDS, PRODUCT_Y, REEL, round3, TITLE_FLOOR } from '../reel-plan.ts';
import { colorOf } from './word-card.ts';

/**
 * `zoompan` only moves by whole pixels, so a slow zoom would jerk. Frames are therefore enlarged by this factor first.
 */
const ZOOM_PRESCALE = 2;
export const CANVAS = { width: REEL.width * ZOOM_PRESCALE, height: REEL.height * ZOOM_PRESCALE } as const;
/** Times frames by their number, and states the frame rate, which a slide transition requires. */
export const BY_NUMBER = `settb=1/${REEL.fps},setpts=N,fps=${REEL.fps}:eof_action=pass`;
const VIDEO_ZOOM_MAX = 2;
const VIDEO_SPEED_MIN = 0.5;
/** Every video cut has an open decoder, and each of its threads holds frames in memory. */
const DECODER_THREADS = '2';

/** The filters that a video needs before it is scaled, and the one that converts its colours for the graph. */
export interface VideoLook {
  plain: string[];
  colours: string;
}

export interface GraphSetting {
  /** Font for the words on cards that name no font of their own. */
  fontPath: string;
  /** Keyed by the video's path. */
  looks: ReadonlyMap<string, VideoLook>;
}

/** Stream labels and the filters that follow them. Filters can still be added. */
export interface Chain {
  from: string[];
  filters: string[];
}

export const through = ({ from, filters }: Chain, ...more: string[]): Chain => ({
  from,
  filters: [...filters, ...more],
});

/** JPEGs use the full range of values, films a limited one. */
export const scaleStill = (size: string): string => `scale=${size}:out_range=tv,format=yuv420p`;

/** Crops before scaling, because scaling a whole wide photo would take several times the memory. */
export const coverFilter = (width: number, height: number): string =>
  `crop='min(iw,ceil(ih*${width}/${height}))':'min(ih,ceil(iw*${height}/${width}))':exact=1,${scaleStill(`${width}:${height}`)}`;

/** Places a picture on the canvas. */
export function fitFilter(fit: PictureFit, fill?: string, alignY = PRODUCT_Y, crop?: Box): string {
  const { width, height } = CANVAS;
  const part = crop ? `crop=iw*${crop.w}:ih*${crop.h}:iw*${crop.x}:ih*${crop.y}:exact=1,` : '';
  if (fit === 'cover') return part ? part + scaleStill(`${width}:${height}`) : coverFilter(width, height);
  const [from, room] = [BANDS[fit].top, BANDS[fit].height].map((share) => Math.round(height * share));
  const top = fit === 'contain' ? `(oh-ih)*${round3(alignY)}` : `${from}+(${room}-ih)/2`;
  const whole = scaleStill(`${width}:${room}:force_original_aspect_ratio=decrease:force_divisible_by=2`);
  return `${part}${whole},pad=${width}:${height}:(ow-iw)/2:${top}:color=${colorOf(fill)}`;
}

/** Makes all frames of a cut from one picture. */
export const zoompan = ({ z, x, y }: ZoomExpr, frames: number, height: number = REEL.height): string =>
  `zoompan=z='${z}':x='${x}':y='${y}':d=${frames}:s=${REEL.width}x${height}:fps=${REEL.fps}`;

export type ReelGraph = ReturnType<typeof createReelGraph>;

export function createReelGraph({ fontPath, looks }: GraphSetting) {
  const inputs: string[][] = [];
  const lines: string[] = [];
  /** For each picture, its input number, and for each way of fitting it the labels of the cuts that use it. */
  const stills = new Map<string, { input: number; fits: Map<string, string[]> }>();
  let labels = 0;

  const newLabel = () => `[s${labels++}]`;
  const input = (...args: string[]) => inputs.push(args) - 1;

  /** Returns the label of the chain's output. */
  function add({ from, filters }: Chain, label = newLabel()): string {
    lines.push(`${from.join('')}${filters.join(',')}${label}`);
    return label;
  }

  return {
    fontPath,
    input,
    add,

    /**
     * A picture is decoded once, and fitted once for all cuts that show it in the same way, because each canvas takes
     * 12 MB.
     */
    still(path: string, fit: string): Chain {
      const still = stills.get(path) ?? { input: input('-i', path), fits: new Map<string, string[]>() };
      const label = newLabel();
      stills.set(path, still);
      still.fits.set(fit, [...(still.fits.get(fit) ?? []), label]);
      return { from: [label], filters: [] };
    },

    /** Returns a single frame of a plain colour. */
    plane: (color: string | undefined, { width, height }: { width: number; height: number }): Chain => ({
      from: [],
      filters: [`color=c=${colorOf(color)}:s=${width}x${height}:r=${REEL.fps}`, 'trim=end_frame=1'],
    }),

    /** Returns a part of a video without its sound, filling the frame. */
    video({ path, clip }: Pick<VideoShot, 'path' | 'clip'>): Chain {
      const { start, length, focus, zoom = 1, speed = 1 } = clip;
      const stretch = ['-ss', `${round3(Math.max(0, start))}`, '-t', `${round3(Math.max(0.1, length))}`];
      const closer = (side: number) => 2 * Math.round((side * Math.min(zoom, VIDEO_ZOOM_MAX)) / 2);
      const look = looks.get(path);
      const filters = [
        ...(look?.plain ?? []),
        `setpts=(PTS-STARTPTS)/${Math.max(speed, VIDEO_SPEED_MIN)}`,
        // The frame rate is reduced before the slower filters, because half the frames of a fast video aren't needed.
        `fps=${REEL.fps}:eof_action=pass`,
        `scale=${closer(REEL.width)}:${closer(REEL.height)}:force_original_aspect_ratio=increase`,
        // When the view gets closer to a person near the title's lower edge, the face never moves up under the title.
        `crop=${REEL.width}:${REEL.height}:'clip(iw*${round3(focus ?? 0.5)}-ow/2,0,iw-ow)':(ih-oh)*${focus === undefined ? 0.5 : TITLE_FLOOR}`,
        ...(look?.colours ? [look.colours] : []),
      ];
      return {
        from: [`[${input('-threads', DECODER_THREADS, ...stretch, ...videoInput(path))}:v:0]`],
        filters,
      };
    },

    /**
     * Ends a chain with exactly this many frames. A short one repeats its last frame, because a single missing frame
     * would shift everything after it.
     */
    exactly: (chain: Chain, frames: number): string =>
      add(
        through(
          chain,
          ...['setpts=PTS-STARTPTS', `fps=${REEL.fps}:eof_action=pass`, 'format=yuv420p', 'setsar=1'],
          ...[`tpad=stop_mode=clone:stop=${frames}`, `trim=end_frame=${frames}`],
        ),
      ),

    finish(): { inputs: string[]; graph: string } {
      const heads = [...stills.values()].flatMap(({ input, fits }) =>
        [...fits].map(([fit, users]) => `[${input}:v]${fit},split=${users.length}${users.join('')}`),
      );
      return { inputs: inputs.flat(), graph: [...heads, ...lines].join(';') };
    },
  };
}

/** `concat` only estimates the length of a last frame, so its output is timed again. */
export const concatOf = (labels: string[]): Chain => ({
  from: labels,
  filters: [`concat=n=${labels.length}:v=1:a=0`, BY_NUMBER],
});
