/** The stage's fonts as faces of the page. They stay for the page's life. */
import { fontRuns } from '#media/font-coverage.ts';
import { familyIn, fontFileOf } from '../stage-fonts.ts';
import type { NodeSpec } from '../stage-nodes.ts';

/** A built-in font's address, or its bytes. */
export type FontSource = (file: string) => string | Promise<BufferSource>;

/** Not the family's own name, which the main window's texts may use with other weights. */
const faceName = (file: string) => `photo-stage-${file.replace(/\W/g, '-')}`;

/** By file. */
const faces = new Map<string, Promise<void>>();

async function addFace(file: string, sourceOf: FontSource): Promise<void> {
  const source = await sourceOf(file);
  // The file's own weight serves every weight, so none is made up.
  const face = new FontFace(faceName(file), typeof source === 'string' ? `url("${source}")` : source, {
    weight: '100 900',
  });
  document.fonts.add(await face.load());
}

const textIn = (node: NodeSpec): string => node.text ?? (node.children ?? []).map(textIn).join('');

/**
 * The font files of a node, by their families: its own, and the built-in ones for the letters which that lacks.
 * Left alone, the page would take a font of the machine for them.
 */
function filesOf(node: NodeSpec): Map<string, string> {
  const family = familyIn(node.style.fontFamily!);
  const fallbacks = fontRuns(textIn(node), family).flatMap(({ fallback }) => fallback ?? []);
  return new Map([
    [family, fontFileOf(family)],
    ...fallbacks.map(({ family, file }) => [family, file] as const),
  ]);
}

export const pageFontFamily = (node: NodeSpec) => Array.from(filesOf(node).values(), faceName).join(', ');

/** Fails with "fonts:" and the family. A font that failed is tried again by the next stage. */
export async function loadFonts(nodes: readonly NodeSpec[], sourceOf: FontSource): Promise<void> {
  const files = new Map(nodes.flatMap((node) => (node.style.fontFamily ? [...filesOf(node)] : [])));
  const loads = Array.from(files, ([family, file]) => {
    if (!faces.has(file)) faces.set(file, addFace(file, sourceOf));
    return faces.get(file)!.catch(() => {
      faces.delete(file);
      throw new Error(`fonts:${family}`);
    });
  });
  await Promise.all(loads);
}
