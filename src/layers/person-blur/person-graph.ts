/**
 * Blurs or dims the background behind a person in a filter graph. This comes before all crops and rotations, where
 * source and mask have the same coordinates. The person's pixels come unchanged from the source.
 */

import { decimalText, roundTo } from '#shared/numbers.ts';
import type { PersonBlur } from '#shared/project/project-types.ts';
import type { PersonMask, VideoFilterOptions } from '#shared/render/render-types.ts';
import { type StepTerm, stepSum } from '#shared/render/step-sum.ts';
import { blurPlane, blurSigma, dimKeep, monoStrength } from './person-look.ts';

type EscapePath = (path: string) => string;

/** The same weights as in the browser's `grayscale` filter, which the stage uses. */
const LUMA = { r: 0.2126, g: 0.7152, b: 0.0722 };

/** Returns the filters for the dimmed and the grey look. */
function lookChain({ mode, amount }: PersonBlur): string {
  const channels = Object.keys(LUMA);
  const strength = monoStrength(amount);
  const greyRow = (to: string) =>
    Object.entries(LUMA).map(([from, weight]) => {
      const share = strength * weight + (to === from ? 1 - strength : 0);
      return `${to}${from}=${decimalText(roundTo(share, 4))}`;
    });
  const terms =
    mode === 'dim' ? channels.map((each) => `${each}${each}=${dimKeep(amount)}`) : channels.flatMap(greyRow);
  return `format=gbrp,colorchannelmixer=${terms.join(':')}`;
}

/** Returns an expression for the time of frame `N`. Consecutive equal steps share one term. */
export function ticksExpression(ticks: readonly number[]): string {
  const terms: StepTerm[] = [];
  for (let first = 0; first < ticks.length; ) {
    const start = ticks[first]!;
    const step = (ticks[first + 1] ?? start) - start;
    let last = first;
    while (last + 1 < ticks.length && ticks[last + 1]! - ticks[last]! === step) last += 1;
    const text =
      last === first
        ? `eq(N,${first})*${start}`
        : `between(N,${first},${last})*(${start}+${step}*(N-${first}))`;
    terms.push({ from: first, text });
    first = last + 1;
  }
  return stepSum('N', terms);
}

function maskSource({ path, startByte, fps, tb, ticks }: PersonMask, escapePath: EscapePath): string {
  // Frames after the listed times would get the time 0, so the mask ends there.
  const clock =
    tb && ticks
      ? `trim=end_frame=${ticks.length},settb=${tb},setpts='${ticksExpression(ticks)}'`
      : `settb=AVTB,setpts=N/(${decimalText(fps)}*TB)`;
  // Earlier frames aren't read, because a long mask would be decoded from its start for every cut.
  const rest = escapePath(`subfile,,start,${startByte},end,0,,:${path}`);
  return `movie='${rest}':f=png_pipe,${clock},format=gray`;
}

/** Converts `[pbb]` to the background `[pbl]` and the mask `[pbm0]`. */
function lookBranch(look: PersonBlur, mask: PersonMask, escapePath: EscapePath): string[] {
  const masks = maskSource(mask, escapePath);
  // Without explicit settings, ffmpeg converts to RGB and back with different matrices, which shifts the colours.
  const toRgb = `in_color_matrix=${mask.sourceMatrix}`;
  const fromRgb = `scale=out_color_matrix=${mask.sourceMatrix}:out_range=tv,format=yuv420p`;
  if (look.mode !== 'blur')
    return [`[pbb]scale=${toRgb},${lookChain(look)},${fromRgb}[pbl]`, `${masks}[pbm0]`];

  // The blur is weighted by the background's share, because the person's colours would otherwise form a halo.
  const plane = blurPlane(mask);
  const small = `scale=${plane.width}:${plane.height}:flags=area`;
  const blur = `gblur=sigma=${blurSigma(look.amount, plane)}`;
  return [
    `${masks},split=2[pbm0][pbmw]`,
    `[pbmw]${small},negate,format=gray16le,split=2[pbw0][pbw1]`,
    `[pbb]${small}:${toRgb},format=gbrp16le[pbs]`,
    '[pbs][pbw0]premultiply[pbp]',
    `[pbp]${blur}[pbq]`,
    `[pbw1]${blur}[pbn]`,
    `[pbq][pbn]unpremultiply,${fromRgb},scale=${mask.sourceWidth}:${mask.sourceHeight}:flags=bilinear[pbl]`,
  ];
}

/** Reads `[0:v]` and returns `count` copies, starting with `[pbv0]`. */
function personBlurHead(look: PersonBlur, mask: PersonMask, escapePath: EscapePath, count: number): string {
  const outputs = Array.from({ length: count }, (_, index) => `[pbv${index}]`).join('');
  // Without an explicit matrix, ffmpeg 9 combines both in the mask's colours, which shifts the person's.
  const named = `scale=in_color_matrix=${mask.sourceMatrix}:out_color_matrix=${mask.sourceMatrix}:out_range=tv`;
  // The rest of the graph expects the source's original brightness range.
  const range = mask.sourceFullRange ? ',scale=out_range=pc,format=yuvj420p' : '';
  // Source and mask begin together at 0. Afterwards the source gets its times back, or else it would be up to one picture
  // early, and the parts of a cut wouldn't fit together.
  const back = mask.delay > 0 ? `,setpts=PTS+${decimalText(mask.delay)}/TB` : '';
  return [
    `[0:v]setpts=PTS-STARTPTS,split=2[pbp0][pbb];[pbp0]${named}[pbf]`,
    ...lookBranch(look, mask, escapePath),
    `[pbm0]scale=${mask.sourceWidth}:${mask.sourceHeight}:flags=bicubic,negate[pbm]`,
    '[pbl][pbm]alphamerge[pba]',
    `[pbf][pba]overlay=format=auto${range}${back}${count > 1 ? `,split=${count}` : ''}${outputs}`,
  ].join(';');
}

/** Makes a finished graph read the source with the person effect. Returns the same text when there is none. */
export function applyPersonBlurToFilter(
  filter: string,
  personBlur: VideoFilterOptions['personBlur'],
  escapePath: EscapePath,
): string {
  if (!personBlur) return filter;
  let count = 0;
  const rewritten = filter.replaceAll('[0:v]', () => `[pbv${count++}]`);
  if (count === 0) return filter;
  return `${personBlurHead(personBlur.look, personBlur.mask, escapePath, count)};${rewritten}`;
}
