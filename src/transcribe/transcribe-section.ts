// Transcribes a part of a source by cutting out its sound. The transcription then has times from the start of that
// part, which must be moved to their place in the source.
import { join } from 'node:path';
import { roundSeconds, type SpeakerRow, type Transcript } from '#shared/project/project-types.ts';
import { cancelledError } from './cancelled-error.ts';
import type { TranscribeSection } from './types.ts';
import { FIRST_SOUND, runProcess, SPEECH_SOUND } from './whisper/whisper-runner.ts';

export { cleanSection as cleanTranscribeSection } from '#projects/sources/source-section.ts';

const SECTION_AUDIO_NAME = 'section.flac';

/** Null and undefined both mean the whole source. */
export function sameSection(one?: TranscribeSection | null, other?: TranscribeSection | null): boolean {
  return one?.from === other?.from && one?.to === other?.to;
}

/** Writes the sound of a section without loss, since it is encoded again later. Returns the file's path. */
export async function extractSectionAudio(
  ffmpegPath: string,
  videoPath: string,
  { from, to }: TranscribeSection,
  tempDir: string,
  signal: AbortSignal,
): Promise<string> {
  if (signal.aborted) throw cancelledError();
  const path = join(tempDir, SECTION_AUDIO_NAME);
  const span = ['-ss', String(from), '-t', String(to - from)];
  const sound = [...FIRST_SOUND, ...SPEECH_SOUND, '-c:a', 'flac'];
  await runProcess(ffmpegPath, ['-y', ...span, '-i', videoPath, ...sound, path], { signal });
  return path;
}

/** Moves words, sentences or any other items with a start and an end. */
export function shiftWords<Span extends { start: number; end: number }>(
  spans: readonly Span[],
  offset: number,
): Span[] {
  return spans.map((span) => ({
    ...span,
    start: roundSeconds(span.start + offset),
    end: roundSeconds(span.end + offset),
  }));
}

/**
 * In a speaker label such as "12:B", the number is the second at which the chunk began in which the speaker was
 * recognised.
 */
const PIECE_LABEL = /^(\d+)(:.*)$/s;

function shiftSpeaker([start, end, label]: SpeakerRow, offset: number): SpeakerRow {
  const [, second, rest] = PIECE_LABEL.exec(label) ?? [];
  return [
    roundSeconds(start + offset),
    roundSeconds(end + offset),
    second === undefined ? label : `${Number(second) + Math.round(offset)}${rest}`,
  ];
}

export function shiftTranscript(transcript: Transcript, offset: number): Transcript {
  if (offset === 0) return transcript;
  const { words, sentences, speakers } = transcript;
  return {
    ...transcript,
    words: shiftWords(words, offset),
    sentences: shiftWords(sentences, offset),
    ...(speakers && { speakers: speakers.map((row) => shiftSpeaker(row, offset)) }),
  };
}

/** Returns a key that separates stored data of a section from that of its source. */
export function sectionPrint(fingerprint: string, section: TranscribeSection | null): string {
  return section ? `${fingerprint}#section=${section.from}-${section.to}` : fingerprint;
}
