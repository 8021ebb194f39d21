import type { Design, Layer, TEMPLATE_TAGS } from './project-types.ts';

/** A template's design holds nothing that belongs to one clip alone. */
export type TemplateDesign = Omit<Design, 'layers' | 'narration' | 'emphasis' | 'sfx' | 'translation'>;

export interface Template {
  /** "builtin-…" for those that ship with the application. */
  id: string;
  name: string;
  builtIn: boolean;
  design: TemplateDesign;
  /** Layers that the template adds to a clip. */
  pinnedLayers?: Layer[];
  brandSpots?: BrandSpot[];
  tag?: (typeof TEMPLATE_TAGS)[number];
}

/** A place in a built-in design that takes the brand's colour. */
export interface BrandSpot {
  /** A key of the design, or "title." and a key of its title. */
  key: string;
  accepts?: (color: string) => boolean;
}
