/** For tests: builds the subtitle document of a clip of ten seconds and splits it into its parts. */
import type {
  AdvanceMeasure,
  CaptionRenderOptions,
  FontMetrics,
  RenderCandidate,
} from '#shared/render/caption-types.ts';
import { buildAssDocument } from '../document/ass-document.ts';
import type { BrandRow, DocumentServices } from '../document/context.ts';

/** Services for documents without a channel's name. */
const NO_BRAND = {
  brandNameMeasurer: () => null,
  brandTopReserve: () => 0,
  brandBodyX: () => null,
} as Partial<BrandRow> as BrandRow;

/** Every letter is as wide as the font size, except in the family "Own", which can't be measured. */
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

/** The same services, but no font can be measured. */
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
    /** The fields of each style by its name. */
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
