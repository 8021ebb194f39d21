/**
 * The instructions that are saved beside an export for another editor: what it contains, what is missing, and how to
 * import it.
 */
import { LEFT_OUT_LINES, type LeftOut } from './left-out.ts';

export const README_ENDING = ' 읽어 주세요';

interface OfFilm {
  app: string;
  /** The title of the clip. */
  name: string;
  /** The name of the timeline file, the video or the CapCut project. */
  xmlFile: string;
  captionsFile: string | null;
}

interface OfCuts extends OfFilm {
  sourceFile: string;
  cuts: number;
  /** Some cuts have their own speed. */
  speeds: boolean;
  leftOut: readonly LeftOut[];
}

type Line = string | null | false;

/** Joins paragraphs with an empty line between them. */
const textOf = (...paragraphs: Line[][]) =>
  paragraphs
    .filter((lines) => lines.length > 0)
    .map((lines) => `${lines.filter(Boolean).join('\n')}\n`)
    .join('\n');

const cutsNote = ({ cuts, speeds }: OfCuts) =>
  `컷 ${cuts}개 — 원본 위의 편집점(${speeds ? '컷마다 빠르기 실음' : '1배'})`;

const missing = (heading: string, leftOut: readonly LeftOut[]) =>
  leftOut.length > 0 ? [heading, ...leftOut.map((key) => `- ${LEFT_OUT_LINES[key]}`)] : [];

/** Instructions for each editor. The second text of a pair is added when there are captions. */
const IMPORT_LINES = {
  xmeml: [
    [
      '- 프리미어 프로: 파일 > 가져오기 > 이 XML — 시퀀스가 하나 생겨요.',
      ' 자막은 .srt 를 가져와 시퀀스에 끌어 놓아요.',
    ],
    [
      '- 다빈치 리졸브: 파일 > 가져오기 > 타임라인 > 이 XML.',
      ' 자막은 .srt 를 미디어 풀에 넣고 타임라인에 끌어 놓아요.',
    ],
  ],
  fcpxml: [
    [
      '- 파이널컷 프로: 파일 > 가져오기 > XML… > 이 .fcpxml — 이벤트·프로젝트가 하나 생겨요.',
      ' 자막은 파일 > 가져오기 > 자막… 으로 .srt 를 가져와요.',
    ],
    ['- 파이널컷은 mp4·mov 원본만 열어요', ''],
  ],
} as const;

export function xmlReadme(edit: OfCuts, target: keyof typeof IMPORT_LINES): string {
  const { app, name, xmlFile, sourceFile, captionsFile } = edit;
  return textOf(
    [`${name} — ${app} 에서 보낸 편집점`],
    [
      '담긴 것',
      `- ${xmlFile}: ${cutsNote(edit)}`,
      `- 원본: ${sourceFile}`,
      captionsFile && `- ${captionsFile}: 자막 — 이 XML 차례에 맞춘 시각`,
    ],
    missing('빠진 것 — 받는 편집기에서 다시 입혀요', edit.leftOut),
    [
      '가져오는 법',
      ...IMPORT_LINES[target].map(([line, ofCaptions]) => (captionsFile ? line + ofCaptions : line)),
      '- 원본을 옮겼으면 편집기가 파일을 다시 찾아 달라고 해요 — 원본을 가리켜 주세요.',
    ],
  );
}

export function capcutDraftReadme(edit: OfCuts): string {
  const { app, name, xmlFile: project, sourceFile, captionsFile } = edit;
  return textOf(
    [`${name} — ${app} 에서 보낸 편집`],
    [
      '담긴 것',
      `- CapCut 프로젝트 「${project}」: ${cutsNote(edit)}`,
      `- 원본: ${sourceFile}`,
      captionsFile && `- ${captionsFile}: 자막 — CapCut 프로젝트 차례 시각`,
    ],
    missing('빠진 것 — CapCut 에서 다시 입혀요', edit.leftOut),
    [
      '가져오는 법',
      `- CapCut 을 열면 목록에 「${project}」 가 있어요 — 컷·자막·제목이 들어 있어요.`,
      captionsFile
        ? '- 안 열리면: 편집기의 [영상+자막으로] 로 자막 없는 영상을 만들고, CapCut 에 영상을 넣은 뒤 텍스트 > 자동 자막 > 로컬 자막 > .srt 를 가져와요.'
        : '- 안 열리면: 편집기의 [영상+자막으로] 로 영상을 만들어 CapCut 에 넣어요.',
      '- 원본을 옮겼으면 CapCut 이 미디어를 다시 찾아 달라고 해요 — 원본을 가리켜 주세요.',
    ],
  );
}

export function capcutVideoReadme({ app, name, xmlFile: video, captionsFile }: OfFilm): string {
  const ofCaptions =
    ' 자막은 텍스트 > 자동 자막 > 로컬 자막 > 이 .srt 를 가져와요 — 고칠 수 있는 글로 들어가요.';
  return textOf(
    [`${name} — ${app} 에서 보낸 편집`],
    ['담긴 것', `- ${video}: 자막 없이 만든 영상`, captionsFile && `- ${captionsFile}: 자막 — 이 영상 시각`],
    ['가져오는 법', `- CapCut: 이 영상을 넣어요.${captionsFile ? ofCaptions : ''}`],
  );
}
