// Built-in templates as earlier versions had them. Clips that wear one are still known by its name.
import type { HexColor, TitleBlock } from '../project-types.ts';
import { edge, label } from './built-in-looks.ts';
import { BUILT_IN_TEMPLATES, type Template, type TemplateDesign, without } from './templates.ts';

const builtIn = (id: string): Template => BUILT_IN_TEMPLATES.find((each) => each.id === `builtin-${id}`)!;

/** Before captions were smaller than long titles. */
const captioned = (captionScale: number, { design, ...template }: Template): Template => ({
  ...template,
  design: { ...design, captionScale },
});

/** Before titles had a label of their canvas's colour where they lie on the picture. */
function bareTitle(id: string, edges: Partial<TitleBlock>): Template {
  const template = builtIn(id);
  const title = {
    ...without(template.design.title!, ['outline']),
    background: 'none' as const,
    ...edges,
  };
  return { ...template, design: { ...template.design, title } };
}

/** Before captions had such a label, too. */
function unlabelled(id: string, captions: TemplateDesign, edges: Partial<TitleBlock> = {}): Template {
  const { design, ...template } = bareTitle(id, edges);
  const bare = without(design, ['captionBackground', 'captionBoxColor', 'backgroundStrength']);
  return { ...template, design: { ...bare, captionStyle: 'outline', ...captions } };
}

/** Before looks left Do Hyeon, whose comma looks like a full stop on a phone: 4.500원. */
function inDoHyeon(id: string): Template {
  const { design, ...template } = builtIn(id);
  const fontPreset = 'do-hyeon';
  return {
    ...template,
    design: {
      ...design,
      ...(design.captionFontPreset === 'jua' && { captionFontPreset: fontPreset }),
      title: { ...design.title!, fontPreset },
    },
  };
}

const outlined = (id: string, color: HexColor, captions?: TemplateDesign) =>
  unlabelled(id, { ...edge(color), ...captions }, { outline: { color, width: 6 } });

export const EARLIER_TEMPLATES: readonly Template[] = [
  outlined('chalk', '#20402f'),
  outlined('film', '#000000', { captionAnimation: 'elevate' }),
  unlabelled('letter', label('#f7dfe0')),
  unlabelled('paper', { captionOutlines: [{ color: '#f7f7f5', width: 7 }] }),
  outlined('verse', '#1f3437'),
  bareTitle('chalk', { outline: { color: '#20402f', width: 12 } }),
  bareTitle('letter', { outline: { color: '#f7dfe0', width: 12 } }),
  bareTitle('paper', { outline: { color: '#f7f7f5', width: 12 } }),
  ...['comic', 'neon'].map(inDoHyeon),
  captioned(1.15, builtIn('below')),
  captioned(1.15, inDoHyeon('below')),
  captioned(1.3, builtIn('words')),
  captioned(1.1, builtIn('variety')),
];
