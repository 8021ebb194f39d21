// The stage's first fonts. The application's own fonts are files beside the page, so the browser can load many
// megabytes without blocking the page or the core.
import type { QxDesktop } from '#bridge/contract.ts';
import { CAPTION_FONT_METRICS } from '#captions/caption-font-table.ts';
import type { StageFonts } from '#subtitles/stage/stage-fonts.ts';

async function readOwn(name: string) {
  const answer = await fetch(new URL(`../assets/fonts/${name}`, location.href));
  if (!answer.ok) throw new Error(`${name}: ${answer.status}`);
  return { name, bytes: new Uint8Array(await answer.arrayBuffer()) };
}

export async function readFirstFonts(
  stage: Pick<QxDesktop['shorts']['stage'], 'fonts'>,
): Promise<StageFonts> {
  const read = await Promise.allSettled([...CAPTION_FONT_METRICS.values()].map(({ file }) => readOwn(file)));
  const own = read.flatMap((each) => (each.status === 'fulfilled' ? each.value : []));
  const names = own.map(({ name }) => name);
  const rest = await stage.fonts(names);
  // The export uses other fonts than these, so the stage takes all of its fonts from the core.
  if (!rest.names || rest.outdated) return stage.fonts();
  return { fonts: [...own.map(({ bytes }) => bytes), ...rest.fonts], names: [...names, ...rest.names] };
}
