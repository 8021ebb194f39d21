import { buildCaptions, hasWords } from '../project/captions/caption-builder.ts';
import { handSpan, joinedCaptions } from '../project/captions/hand-captions.ts';
import { lyricCaptionsIn, lyricLinesOf, showsLyricLine } from '../project/captions/lyric-captions.ts';
import { cappedText } from '../project/checks/design-normalize.ts';
import { same } from '../project/checks/fields.ts';
import { cleanCues, cleanLyrics } from '../project/checks/project-normalize.ts';
import type { CommandType } from '../project/edit-commands.ts';
import { MAX_CAPTION_CHARS, MAX_HAND_CAPTIONS } from '../project/editor-limits.ts';
import {
  type Caption,
  type Clip,
  type LyricLine,
  type Project,
  roundSeconds,
} from '../project/project-types.ts';
import { changeCaption, changeClip, changeSegment, inOrder, type Reducers } from './steps.ts';

type CaptionCommand = Extract<CommandType, `${string}-caption` | `${string}-caption-${string}`>;

const tidy = (text: unknown) => (typeof text === 'string' ? text.replace(/\s+/g, ' ').trim() : '');
/** Speech without a full stop makes longer lines than anybody writes, and an edit must not shorten them. */
const writtenText = (text: unknown, before = '') =>
  cappedText(Math.max(MAX_CAPTION_CHARS, 2 * before.length))(tidy(text)) ?? '';

const captionsOf = (clip: Clip) => clip.segments.flatMap((segment) => segment.captions);

function handTimes(times: { from: number; to: number }): NonNullable<Caption['hand']> | null {
  const hand = { from: roundSeconds(times.from), to: roundSeconds(times.to) };
  return hand.from < hand.to ? hand : null;
}

/** Changes all captions that the film shows as one with the given one. */
function changeJoined(
  project: Project,
  { clipId, captionId }: { clipId: string; captionId: string },
  step: (caption: Caption) => Caption | null,
): Project {
  const clip = project.clips.find(({ id }) => id === clipId);
  const joined = clip ? joinedCaptions(clip, (caption) => caption.captionId === captionId) : [];
  return joined.reduce(
    (changed, { caption }) => changeCaption(changed, { clipId, captionId: caption.captionId }, step),
    project,
  );
}

export const captionReducers: Reducers<CaptionCommand> = {
  'add-caption': (project, { clipId, segmentId, captionId, text, from, to }) =>
    changeSegment(project, { clipId, segmentId }, (segment, clip) => {
      const others = captionsOf(clip);
      const hand = handTimes({ from, to });
      const span = hand && handSpan(hand, segment, segment.captions);
      if (!span || !tidy(text) || !captionId || others.some((other) => other.captionId === captionId))
        return null;
      if (others.filter((other) => other.hand).length >= MAX_HAND_CAPTIONS) return null;
      const caption: Caption = {
        captionId,
        text: writtenText(text),
        ...span,
        hand,
        editedByUser: true,
        wordStart: null,
        wordEnd: null,
      };
      return { ...segment, captions: inOrder([...segment.captions, caption]) };
    }),

  /**
   * Pieces and translation belong to the old text, so they are dropped. An empty text hides the line instead of being
   * stored.
   */
  'edit-caption-text': (project, { text: typed, ...at }) =>
    changeJoined(project, at, (caption) => {
      const text = writtenText(typed, caption.text);
      if (!text || text === caption.text) return null;
      const { cues, translation, ...rest } = caption;
      return { ...rest, text, editedByUser: true };
    }),

  'set-caption-hidden': (project, { hidden, ...at }) =>
    changeJoined(project, at, ({ hidden: _, ...caption }) => (hidden ? { ...caption, hidden } : caption)),

  'set-caption-times': (project, { clipId, captionId, times }) =>
    changeClip(project, clipId, (clip) => {
      const place = clip.segments.findIndex((cut) =>
        cut.captions.some((line) => line.captionId === captionId),
      );
      const segment = clip.segments[place];
      const caption = segment?.captions.find((line) => line.captionId === captionId);
      if (!segment || !caption || (!times && !caption.hand)) return null;
      const others = segment.captions.filter((line) => line !== caption);
      const { hand: _, cues, ...rest } = caption;
      const hand = times && handTimes(times);
      const span = hand && handSpan(hand, segment, others);
      if (times ? !span : !hasWords(caption)) return null;
      const line: Caption = hand && span ? { ...rest, ...span, hand } : rest;
      // Other lines may have more room now, or the line's own words need an automatic line again.
      const captions = buildCaptions(project.transcript, segment, [...others, line]);
      return { ...clip, segments: clip.segments.with(place, { ...segment, captions }) };
    }),

  'set-caption-cues': (project, { cues, ...at }) =>
    changeCaption(project, at, (caption) => {
      const { cues: _, ...rest } = caption;
      if (!cues) return rest;
      const pieces = cleanCues(cues, caption.toSeconds - caption.fromSeconds);
      const text = tidy(pieces?.map((cue) => cue.text).join(' '));
      return pieces && text === tidy(caption.text) ? { ...rest, cues: pieces } : null;
    }),

  'set-caption-lyrics': (project, { clipId, lyrics: given, anew }) =>
    changeClip(project, clipId, (clip) => {
      const lyrics = cleanLyrics(given);
      if (!lyrics) return null;
      const differing = (lines: readonly LyricLine[], others: readonly LyricLine[]) => {
        const byId = new Map(others.map((line) => [line.id, line]));
        return lines.filter(({ id, text, time }) => {
          const other = byId.get(id);
          return anew || text !== other?.text || !same(time, other.time);
        });
      };
      const before = lyricLinesOf(clip);
      const [gone, come] = [differing(before, lyrics.lines), differing(lyrics.lines, before)];
      const isGone = (caption: Caption) =>
        anew ? caption.lyric : gone.some((line) => showsLyricLine(caption, line));
      // A line that is only timed anew keeps its translation.
      const translations = new Map(
        captionsOf(clip).flatMap(({ text, translation }) => (translation ? [[text, translation]] : [])),
      );
      const withTranslation = (caption: Caption): Caption => {
        const translation = translations.get(caption.text);
        return translation ? { ...caption, translation } : caption;
      };
      const segments = clip.segments.map((segment, place) => {
        const kept = segment.captions.filter((caption) => !isGone(caption));
        const added = lyricCaptionsIn(segment, place, come).map(withTranslation);
        const captions = inOrder([...kept, ...added]);
        return same(captions, segment.captions) ? segment : { ...segment, captions };
      });
      return { ...clip, lyrics, segments };
    }),

  'set-caption-translations': (project, { clipId, entries }) =>
    changeClip(project, clipId, (clip) => {
      const byId = new Map(entries.map((entry) => [entry.captionId, entry]));
      const ids = new Set(captionsOf(clip).map(({ captionId }) => captionId));
      const gone = entries.filter(({ captionId }) => !ids.has(captionId));
      // A split gives lines new ids. Those are known by the text that was translated.
      const byText = new Map(gone.map((entry) => [entry.of, entry]));
      const entryOf = ({ captionId, text, translation }: Caption) =>
        byId.get(captionId) ?? (translation ? undefined : byText.get(text));
      const translated = (caption: Caption): Caption => {
        const { language, text, whole, of = caption.text } = entryOf(caption) ?? {};
        return language && text !== undefined && of === caption.text
          ? { ...caption, translation: { language, text, ...(whole && { whole }) } }
          : caption;
      };
      const segments = clip.segments.map((segment) =>
        segment.captions.some(entryOf) ? { ...segment, captions: segment.captions.map(translated) } : segment,
      );
      return { ...clip, segments };
    }),
};
