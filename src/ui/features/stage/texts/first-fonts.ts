// The stage's first fonts. The application's own fonts are files beside the page, so the browser can load many
// megabytes without blocking the page or the core.
import type { QxDesktop } from '#bridge/contract.ts';
import { CAPTION_FONT_METRICS } from '#captions/caption-font-table.ts';
import type { StageFonts } from '#subtitles/stage/stage-fonts.ts';

async function readOwn(name: string) {
  const answer = await fetch(new URL(`../assets/fonts/${name}`, location.href));
  if (!answer.ok) throw new Error(`${name}: ${answer.status}`);
  return new Uint8Array(await answer.arrayBuffer());
}

export async function readFirstFonts(
  stage: Pick<QxDesktop['shorts']['stage'], 'fonts'>,
): Promise<StageFonts> {
  const names = [...CAPTION_FONT_METRICS.values()].map(({ file }) => file);
  const [own, rest] = await Promise.all([
    Promise.all(names.map(readOwn)).catch(() => null),
    stage.fonts(names),
  ]);
  // A file is missing, or the export uses other fonts than these. So the stage takes all of its fonts from the core.
  if (!own || !rest.names || rest.outdated) return stage.fonts();
  return { fonts: [...own, ...rest.fonts], names: [...names, ...rest.names] };
}
