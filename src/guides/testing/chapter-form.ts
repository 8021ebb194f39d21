import { allBlocks, type EbookChapter, picturesOf } from '../chapter/chapter-types.ts';

/**
 * Describes the structure of a chapter in one line: "h2 8, h3 5; boxes goal note try; figures flow; tables 2; pictures
 * 2; checks 5; sources 4". The heading of the sources counts as an h2.
 */
export function formOf(chapter: EbookChapter): string {
  const blocks = allBlocks(chapter.blocks);
  const count = (...kinds: string[]) => blocks.filter(({ kind }) => kinds.includes(kind)).length;
  const items = (kind: string) =>
    blocks.flatMap<unknown>((block) => (block.kind === kind && 'items' in block ? block.items : [])).length;
  const boxes = blocks.flatMap((block) =>
    block.kind === 'box' ? block.tone : ['opener', 'promise'].filter((kind) => kind === block.kind),
  );
  const figures = blocks.flatMap((block) => (block.kind === 'figure' ? block.figure.type : []));
  return [
    `h2 ${count('h2', 'sources')}, h3 ${count('h3')}`,
    `boxes ${boxes.join(' ') || 'none'}`,
    `figures ${figures.join(' ') || 'none'}`,
    `tables ${count('table')}`,
    `pictures ${picturesOf(chapter.blocks).length}`,
    `checks ${items('check')}`,
    `sources ${items('sources')}`,
  ].join('; ');
}
