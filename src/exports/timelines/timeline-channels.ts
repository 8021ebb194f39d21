import { basename, dirname } from 'node:path';
import type { RequestFrame } from '#bridge/request-frame.ts';
import { finiteNumber } from '#shared/numbers.ts';
import { asRecord } from '#shared/record.ts';
import { readPayloadIn } from '#shared/render/read-payload.ts';
import type { AskSavePath } from '../save-dialog.ts';
import { writeTextFile } from '../text-files.ts';
import { editPoints, frameRateOf } from './edit-cuts.ts';
import { buildFcpxml, fcpFrameRate, streamRateText, timecodeFrames } from './fcpxml-export.ts';
import { xmlReadme } from './ko-readme.ts';
import { xmlLeftOut } from './left-out.ts';
import { type EditServices, prepareEditExport, sequenceCues } from './prepare-edit.ts';
import type { TimelineAnswer } from './requests.ts';
import { editStemOf, writeSideFiles } from './side-files.ts';
import { sourceNameIn } from './timeline.ts';
import { buildXmeml } from './xmeml-export.ts';

export interface TimelineServices extends EditServices {
  askSavePath: AskSavePath;
  documentsDir(): string;
  /** Allows the page to show the file in its folder. */
  rememberMade(path: string): Promise<unknown>;
}

const FORMATS = {
  xmeml: {
    question: { title: '편집 저장(XML)', kind: 'Final Cut Pro 7 XML', extension: 'xml' },
    rateTextOf: streamRateText,
    build: buildXmeml,
    tag: 'export-xml',
  },
  fcpxml: {
    question: {
      title: '편집 저장(Final Cut Pro)',
      kind: 'Final Cut Pro XML',
      extension: 'fcpxml',
    },
    rateTextOf: fcpFrameRate,
    build: buildFcpxml,
    tag: 'export-fcpxml',
  },
};

async function exportTimeline(
  services: TimelineServices,
  target: keyof typeof FORMATS,
  request: unknown,
): Promise<TimelineAnswer> {
  const payload = readPayloadIn(request);
  const { productName } = services;
  const { question, rateTextOf, build, tag } = FORMATS[target];
  const edit = await prepareEditExport(services, payload);
  if (!edit) return { ok: false };
  const { plan, title, cuts, format, video, audio, size } = edit;
  const rateText = rateTextOf(video);
  const rate = frameRateOf(rateText);
  const { points } = editPoints(cuts, rate.fps, plan.playbackSpeed);
  if (target === 'fcpxml' && points.length === 0) return { ok: false };

  const ending = `.${question.extension}`;
  const outputPath = await services.askSavePath({
    ...question,
    dir: services.documentsDir(),
    nameIn: () => editStemOf(title, productName) + ending,
  });
  if (!outputPath) return { ok: false, canceled: true };

  const input = {
    name: title,
    eventName: productName,
    sourcePath:
      (await services.gatherVoiceOnlyPlate?.(plan.videoPath, dirname(outputPath))) ?? plan.videoPath,
    sourceName: sourceNameIn(request),
    width: size.width,
    height: size.height,
    sourceDurationSeconds: edit.durationSeconds,
    frameRate: rateText,
    segments: cuts,
    speed: plan.playbackSpeed,
    hasAudio: audio !== null,
    audioChannels: finiteNumber(audio?.channels) ?? undefined,
    sampleRate: finiteNumber(audio?.sample_rate) ?? undefined,
    startFrames: timecodeFrames(asRecord(video.tags)?.timecode || asRecord(format.tags)?.timecode, rate),
  };
  await writeTextFile(outputPath, build(input));
  await services.rememberMade(outputPath);
  await services.noteSent?.(plan.videoPath, outputPath);

  const told = {
    app: productName,
    name: title,
    xmlFile: basename(outputPath),
    sourceFile: basename(plan.videoPath),
    cuts: points.length,
    speeds: points.some(({ speed }) => speed),
    leftOut: xmlLeftOut(payload, target),
  };
  const sideFiles = await writeSideFiles({
    dir: dirname(outputPath),
    stem: basename(outputPath).slice(0, -ending.length),
    cues: () => sequenceCues(services, payload, cuts, rateText),
    readme: (captionsFile) => xmlReadme({ ...told, captionsFile }, target),
    replacesReadme: target === 'xmeml',
    tag,
  });
  return { ok: true, outputPath, cuts: points.length, ...sideFiles };
}

export function registerTimelineChannels(
  { registerTrustedShortsHandle: handle }: Pick<RequestFrame, 'registerTrustedShortsHandle'>,
  services: TimelineServices,
): void {
  handle('qx:shorts:export-xml', (_event, request) => exportTimeline(services, 'xmeml', request));
  handle('qx:shorts:export-fcpxml', (_event, request) => exportTimeline(services, 'fcpxml', request));
}
