// Parses the simplified Markdown of the books, which docs/books.md describes. Parsing never throws: errors are returned
// as problems.
import {
  BOX_TONES,
  type ChapterParseState,
  type EbookBlock,
  type EbookChapter,
  type EbookImage,
} from './chapter-types.ts';
import { readFigureSpec } from './figure-spec.ts';
import { renderInline } from './inline.ts';
import { readingCount } from './reading-count.ts';

export const SOURCES_HEADING = '출처';

const FENCE = '```';
/**
 * Also matches a picture without alternative text or caption, so that `readImageLine` can name the
 * fault instead of the line turning into a paragraph.
 */
const PICTURE = /^!\[([^\]]*)\]\((\S*?)(?:\s+"(.*)")?\)$/;
const PICTURE_PATH = /^img\/[a-z0-9-]+\/[a-z0-9-]+\.webp$/;
const BOX_HEAD = /^> \[!(\w+)\](.*)$/;
const SOURCE = /^- (\[.+\]\(\S*\)) · 확인 (?:전|(\d{4}-\d\d-\d\d))$/;
const CHECK_ITEM = /^- \[ \] /;
/**
 * Leaves out check items, so a list ends where a checklist begins.
 */
const BULLET = /^- (?!\[ \] )/;
const NUMBERED = /^\d+\. /;

/**
 * Null without a new problem means that the line is no picture at all. A picture that breaks a
 * rule adds one problem, the first that applies.
 */
function readImageLine(line: string, state: ChapterParseState): EbookImage | null {
  const [found, alt = '', src = '', title = ''] = PICTURE.exec(line.trim()) ?? [];
  if (!found) return null;
  const [caption = '', credit = '', ...more] = title.split('|').map((part) => part.trim());
  const problem = [
    !PICTURE_PATH.test(src) && '그림은 img/<책>/<이름>.webp 만',
    !alt.trim() && '그림 대체 글이 없음',
    !(caption && credit) && '그림은 "캡션 | 출처" 둘 다',
    more.length > 0 && '그림 "캡션 | 출처" 에 | 는 하나만(덧말이 버려짐)',
  ].find(Boolean);
  if (!problem) return { src, alt: alt.trim(), caption, credit };
  state.problems.push(`${problem}: ${src}`);
  return null;
}

/**
 * Returns an empty list, so that a caller can report a problem and yield no block in one
 * expression.
 */
function refuse(state: ChapterParseState, problem: string): [] {
  state.problems.push(problem);
  return [];
}

function readBox([head, ...rest]: string[], depth: number, state: ChapterParseState): EbookBlock[] {
  const [, kind, words = ''] = BOX_HEAD.exec(head!) ?? [];
  const title = words.trim();
  // Removes one level of `>` only. A box inside the box keeps its own marks and is recognised in
  // the next pass.
  const lines = rest.map((line) => line.replace(/^> ?/, ''));
  if (kind === 'open' && depth === 0) {
    const html = renderInline(title, state);
    // The picture has to be the only content of an opener. Empty lines around it are trimmed, but
    // another line of text keeps the pattern from matching.
    const image = readImageLine(lines.join('\n'), state);
    return image ? [{ kind: 'opener', html, image }] : refuse(state, `여는 상자에 그림이 없음: ${title}`);
  }
  const tone = BOX_TONES.find((each) => each === kind);
  // A nested or unknown box is reported but still read, so its text isn't lost. An unknown kind
  // gets the tone `note`.
  if (depth > 0 || !(tone || kind === 'promise')) state.problems.push(`쓸 수 없는 상자: ${head}`);
  // The same `state` is passed down, so heading numbers and footnotes continue through the box.
  const blocks = parseEbookBlocks(lines, depth + 1, state);
  return [
    kind === 'promise' ? { kind, title, blocks } : { kind: 'box', tone: tone ?? 'note', title, blocks },
  ];
}

function readTable(lines: string[], state: ChapterParseState): EbookBlock {
  // Only one outer bar is removed at each end, which keeps empty cells: `| | 1 |` becomes ` | 1 `
  // and then the cells '' and '1'.
  const cellsOf = (line: string) =>
    line
      .trim()
      .replace(/^\||\|$/g, '')
      .split('|');
  // Only the second line can be the rule below the head. A later row of dashes is content.
  const isRule = (line: string, place: number) => place === 1 && /^[\s|-]+$/.test(line);
  const [head, ...rows] = lines
    .filter((line, place) => !isRule(line, place))
    .map((line) => {
      const cells = cellsOf(line);
      // The first line sets the number of cells. A row that differs is reported and kept as it is.
      if (cells.length !== cellsOf(lines[0]!).length) state.problems.push(`표의 칸 수가 다름: ${line}`);
      return cells.map((cell) => renderInline(cell.trim(), state));
    });
  return { kind: 'table', head: head!, rows };
}

function readFigure(json: string, state: ChapterParseState): EbookBlock[] {
  try {
    const figure = readFigureSpec(JSON.parse(json));
    if (figure) return [{ kind: 'figure', figure }];
  } catch {
    // Invalid JSON is reported like any other invalid figure.
  }
  return refuse(state, `도표를 읽을 수 없음: ${json}`);
}

function readSources(lines: string[], state: ChapterParseState): EbookBlock {
  const items = lines.flatMap((line) => {
    const [, link, date = ''] = SOURCE.exec(line.trim()) ?? [];
    if (link) return { html: renderInline(link, state), date };
    return line.trim() ? refuse(state, `출처 줄을 읽을 수 없음: ${line}`) : [];
  });
  // Numbers are given by place after unreadable lines are dropped, and footnotes refer to these
  // numbers.
  return { kind: 'sources', items: items.map((item, place) => ({ n: place + 1, ...item })) };
}

/**
 * Reads the lines from top to bottom with one shared position, `at`. Every path through `next`
 * must move it forward, or the loop at the end wouldn't stop.
 */
function parseEbookBlocks(lines: readonly string[], depth: number, state: ChapterParseState): EbookBlock[] {
  let at = 0;
  const takeWhile = (belongs: (line: string) => boolean) => {
    const from = at;
    while (at < lines.length && belongs(lines[at]!)) at += 1;
    return lines.slice(from, at);
  };
  const run = (form: RegExp) => takeWhile((line) => form.test(line));
  const items = (form: RegExp) => run(form).map((line) => renderInline(line.replace(form, '').trim(), state));

  // The forms before the paragraph are tested while `at` is still on the line, so each run
  // includes its first line. A line starting with `>` that isn't the head of a box ends up as a
  // paragraph.
  function next(line: string): EbookBlock | EbookBlock[] {
    if (BOX_HEAD.test(line)) return readBox(run(/^>/), depth, state);
    if (line.startsWith('|')) return readTable(run(/^\|/), state);
    if (CHECK_ITEM.test(line)) return { kind: 'check', items: items(CHECK_ITEM) };
    if (BULLET.test(line)) return { kind: 'list', ordered: false, items: items(BULLET) };
    if (NUMBERED.test(line)) return { kind: 'list', ordered: true, items: items(NUMBERED) };
    if (PICTURE.test(line.trim())) {
      const first = at;
      // Takes at most two pictures into one block, so three lines in a row give a pair and a
      // single one.
      const pair = takeWhile((each) => at < first + 2 && PICTURE.test(each.trim()));
      const images = pair.flatMap((each) => readImageLine(each, state) ?? []);
      return images.length > 0 ? { kind: 'image', images } : [];
    }
    at += 1;
    const text = line.trim();
    if (!text) return [];
    if (text === `${FENCE}figure`) {
      // An empty line also ends the figure, so a forgotten closing fence doesn't swallow the rest
      // of the chapter. JSON doesn't need the line breaks that joining removes.
      const json = takeWhile((each) => each.trim() !== FENCE && each.trim() !== '').join('');
      at += 1;
      return readFigure(json, state);
    }
    // The expression matches any line, so the sources take everything up to the end.
    if (text === `## ${SOURCES_HEADING}`) return readSources(run(/^/), state);
    if (text.startsWith('### ')) return { kind: 'h3', html: renderInline(text.slice(4).trim(), state) };
    if (!text.startsWith('## ')) return { kind: 'p', html: renderInline(text, state) };
    // Counts through the whole chapter, so ids are h1, h2 and so on without repeats, even inside
    // boxes.
    state.heads += 1;
    return { kind: 'h2', id: `h${state.heads}`, html: renderInline(text.slice(3).trim(), state) };
  }

  const blocks: EbookBlock[] = [];
  while (at < lines.length) blocks.push(...[next(lines[at]!)].flat());
  return blocks;
}

export function parseEbookChapter(text: string): EbookChapter {
  const lines = text.split(/\r\n|\r|\n/);
  const state: ChapterParseState = { problems: [], notes: new Set(), heads: 0 };
  const first = lines.findIndex((line) => line.trim());
  const title = /^#\s+(.+)/.exec(lines[first]?.trim() ?? '')?.[1] ?? '';
  if (!title) state.problems.push('첫 줄에 # 제목이 없음');
  // Without a title no line is skipped, because the first one may be a heading or text that
  // belongs to the chapter.
  const blocks = parseEbookBlocks(title ? lines.slice(first + 1) : lines, 0, state);
  // Only sources outside boxes count as targets. The check has to wait until here because sources
  // come after the notes that refer to them.
  const sources = blocks.flatMap((block) => (block.kind === 'sources' ? block.items.map(({ n }) => n) : []));
  for (const n of state.notes) if (!sources.includes(n)) state.problems.push(`각주 ${n} 에 닿는 출처가 없음`);
  return { title, blocks, problems: state.problems, chars: readingCount(blocks) };
}
