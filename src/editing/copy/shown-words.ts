import { translatedTogether } from '#shared/project/captions/divided-translations.ts';
import type { Clip, Project } from '#shared/project/project-types.ts';
import { translationLanguageOf } from '../translation/translate-captions.ts';

interface ShownWords {
  /** The clip with the words that viewers read as its captions. */
  clip: Clip;
  language?: string;
  /** The title in another language than the clip's name. */
  title?: string;
}

/** What is written about a clip must be in the language that its viewers read, which may be a translation alone. */
export function shownWords({ transcript }: Project, clip: Clip): ShownWords {
  const { captionBilingual, title } = clip.design;
  const language = captionBilingual === 'only' && translationLanguageOf(clip);
  if (!language) return { clip, language: transcript?.language };
  const groups = translatedTogether(clip.segments.flatMap(({ captions }) => captions));
  const goingOn = new Set(groups.flatMap((parts) => parts.slice(1)));
  const segments = clip.segments.map((cut) => ({
    ...cut,
    captions: cut.captions
      .filter((line) => !goingOn.has(line))
      .map((line) =>
        line.translation?.language === language ? { ...line, text: line.translation.text } : line,
      ),
  }));
  const lines = [title?.line1, title?.line2, title?.line3].filter(Boolean);
  return { clip: { ...clip, segments }, language, title: lines.join(' ') || undefined };
}
