// The fonts that the stage begins with. The application's own lie beside the page: the browser reads their many megabytes
// without holding up the page or the core.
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
  // The film is drawn without some of them.
  if (!rest.names || rest.outdated) return stage.fonts();
  return { fonts: [...own.map(({ bytes }) => bytes), ...rest.fonts], names: [...names, ...rest.names] };
}
