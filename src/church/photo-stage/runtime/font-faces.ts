/** Loads the stage's fonts into the page, where they stay until it is closed. */
import { fontRuns } from '#media/font-coverage.ts';
import { familyIn, fontFileOf } from '../stage-fonts.ts';
import type { NodeSpec } from '../stage-nodes.ts';

/** Returns the address of a built-in font, or its data. */
export type FontSource = (file: string) => string | Promise<BufferSource>;

/** The name differs from the family's own, which texts in the main window may use with other weights. */
const faceName = (file: string) => `photo-stage-${file.replace(/\W/g, '-')}`;

/** Keyed by file. */
const faces = new Map<string, Promise<void>>();

async function addFace(file: string, sourceOf: FontSource): Promise<void> {
  const source = await sourceOf(file);
  // The font file is used for every weight, so that the browser doesn't create an artificial one.
  const face = new FontFace(faceName(file), typeof source === 'string' ? `url("${source}")` : source, {
    weight: '100 900',
  });
  document.fonts.add(await face.load());
}

const textIn = (node: NodeSpec): string => node.text ?? (node.children ?? []).map(textIn).join('');

/**
 * Returns the font files that a node needs: its own, and built-in ones for characters which that font lacks. Otherwise
 * the page would use any font of the machine.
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

/** Rejects with "fonts:" and the family. The next stage tries a failed font again. */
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
