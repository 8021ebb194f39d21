/** The subtitle document of a ten-second clip, taken apart. For tests. */
import type {
  AdvanceMeasure,
  CaptionRenderOptions,
  FontMetrics,
  RenderCandidate,
} from '#shared/render/caption-types.ts';
import { buildAssDocument } from '../document/ass-document.ts';
import type { BrandRow, DocumentServices } from '../document/context.ts';

/** For documents without a channel's name. */
const NO_BRAND = {
  brandNameMeasurer: () => null,
  brandTopReserve: () => 0,
  brandBodyX: () => null,
} as Partial<BrandRow> as BrandRow;

/** Fonts whose letters are all as wide as the font size, but for the family "Own", which can't be measured. */
export const MEASURED: DocumentServices = {
  fonts: {
    metricsOf: (family) =>
      family === 'Own'
        ? null
        : ({ upem: 1, emPx: 103, inkTop: 13, inkBottom: 89, pitch: 103 } as FontMetrics),
    advancesOf: () =>
      Object.assign((text: string) => Array.from(text).length, { covers: () => true }) as AdvanceMeasure,
  },
  fontFamilies: () => [],
  brandRow: NO_BRAND,
};

/** The same without a font that can be measured. */
export const UNMEASURED: DocumentServices = {
  ...MEASURED,
  fonts: { metricsOf: () => null, advancesOf: () => null },
};

export function buildDocument(
  candidate: Partial<RenderCandidate>,
  options: CaptionRenderOptions = {},
  {
    layout = 'blur-background',
    services = {},
  }: { layout?: string; services?: Partial<DocumentServices> } = {},
) {
  const built = buildAssDocument(candidate, 10, layout, options, { ...MEASURED, ...services });
  const lines = built.text?.split('\n') ?? [];
  return {
    ...built,
    /** The fields behind a style's name. */
    styles: new Map(
      lines.flatMap((line): [string, string][] => {
        const [, name, fields] = /^Style: (\w+),(.*)$/.exec(line) ?? [];
        return name ? [[name, fields!]] : [];
      }),
    ),
    /** Layer, style, vertical margin and text of each event. */
    events: lines
      .filter((line) => line.startsWith('Dialogue: '))
      .map((line) => line.replace(/^Dialogue: (\d),[^,]*,[^,]*,(\w+),,0,0,(\d+),,/, '$1 $2 $3 ')),
  };
}
