/*
 * Shows the narration panel: the text to be read, then the clip's narration or `RemovedVoice` if
 * it has none, then the voice sections. The text, its earlier versions and the reread state are
 * derived from the `narrating` store for the current clip, while language and voice come from
 * `manner`. Typing goes back through `setText`, so the component holds no text of its own. The
 * buttons start jobs.
 */
import { Languages, Sparkles, Undo2 } from 'lucide-react';
import { splitNarrationSentences } from '#editing/narration/lines.ts';
import { HANGUL } from '#editing/scratch/text.ts';
import { languageName } from '#editing/translation/ko-languages.ts';
import { shownCaptions } from '#editing/translation/translate-captions.ts';
import { MAX_TTS_TEXT } from '#shared/speech.ts';
import { useAuth } from '#ui/account/auth-store.ts';
import { useOutputSeconds } from '#ui/editor/films/length-plan.ts';
import { useClip } from '#ui/editor/project/editor-store.ts';
import { copyOffered } from '#ui/features/copy/copy-offered.ts';
import sound from '#ui/features/sound/sound.module.css';
import { Button } from '#ui/kit/controls/button.tsx';
import { TextArea } from '#ui/kit/controls/form.tsx';
import { PanelSection, PanelState } from '#ui/kit/controls/panel.tsx';
import { useStore } from '#ui/kit/state/store.ts';
import { speakNarration } from './arriving-voices.ts';
import { JobButton, JobOutcome } from './job-parts.tsx';
import { NARRATION_TEXTS as TEXTS } from './ko-narration.ts';
import styles from './narration.module.css';
import { speakAllLines, translateForNarration, whyNoLines, writeHookLine } from './narration-actions.ts';
import {
  earlierOf,
  isRereadAsWhole,
  manner,
  narrating,
  setText,
  takeTextBack,
  textOf,
} from './narration-store.ts';
import { RemovedVoice, SpokenSection } from './spoken-section.tsx';
import { VoiceSections } from './voice-sections.tsx';

export function NarrationView() {
  const { narration } = useClip().design;
  // Undefined as long as there is no account state. Neither the sections that need the server nor
  // the "off" notice appear then, which is why the notice compares with `false`. An existing
  // narration is shown in all three cases.
  const hasServer = useAuth()?.recommendConfigured;
  return (
    <>
      {hasServer && <TextSection />}
      {narration ? <SpokenSection narration={narration} /> : <RemovedVoice />}
      {hasServer && <VoiceSections />}
      {hasServer === false && <PanelState kind="off" title={TEXTS.title} text={TEXTS.noServer} />}
    </>
  );
}

function TextSection() {
  const clip = useClip();
  const text = useStore(narrating, (state) => textOf(clip, state));
  const hasEarlier = useStore(narrating, (state) => earlierOf(clip, state).length > 0);
  const isReread = useStore(narrating, (state) => isRereadAsWhole(clip, state));
  const { voice, lang } = useStore(manner, (state) => state);
  const writesHooks = useStore(copyOffered, (isOffered) => isOffered);
  const sentences = splitNarrationSentences(text);
  // A reason why the lines can't be joined, or something falsy. It is worked out even for a single
  // sentence, so the warning below also checks the number of sentences, and the button names
  // `oneSentence` first.
  const unjoinable = whyNoLines(sentences, useOutputSeconds());
  // The first reason wins: with neither text nor voice, the user reads `noText`. Text of nothing
  // but spaces counts as empty. Both speaking buttons put this before their own reasons.
  const lacking = (!text.trim() && TEXTS.noText) || (!voice && TEXTS.noVoice);
  const noCaptions = shownCaptions(clip).length === 0 && TEXTS.noCaptions;
  // Captions are translated for other languages, and a hook is offered only for Korean. The length
  // limit uses the trimmed text, like the count in the heading, and applies only to reading it in
  // one piece. Hangul in the text with `lang` at "en" brings a warning but blocks nothing.
  return (
    <PanelSection title={TEXTS.text} aside={<span className="figures">{text.trim().length}자</span>}>
      <TextArea
        label={TEXTS.text}
        placeholder={TEXTS.example}
        rows={4}
        value={text}
        onChange={(typed) => setText(clip.id, typed)}
      />
      {lang !== 'ko' ? (
        <JobButton
          job="translate"
          kind="quiet"
          icon={<Languages size={15} />}
          off={noCaptions}
          onClick={translateForNarration}
        >
          {TEXTS.translate(languageName(lang))}
        </JobButton>
      ) : (
        writesHooks && (
          <JobButton job="hook" kind="quiet" icon={<Sparkles size={15} />} onClick={writeHookLine}>
            {TEXTS.hook}
          </JobButton>
        )
      )}
      {hasEarlier && (
        <Button kind="quiet" icon={<Undo2 size={15} />} onClick={() => takeTextBack(clip)}>
          {TEXTS.earlier}
        </Button>
      )}
      <div className={sound.pair}>
        <JobButton
          job="speak"
          title={TEXTS.speakHelp}
          off={lacking || (text.trim().length > MAX_TTS_TEXT && TEXTS.longText)}
          onClick={speakNarration}
        >
          {TEXTS.speak}
        </JobButton>
        <JobButton
          job="all"
          title={TEXTS.speakLinesHelp}
          off={lacking || (sentences.length < 2 && TEXTS.oneSentence) || unjoinable}
          onClick={speakAllLines}
        >
          {TEXTS.speakLines}
        </JobButton>
      </div>
      {/* The language may have been chosen for the dub of another clip, and is out of sight. */}
      {lang !== 'ko' && HANGUL.test(text) && (
        <p className={styles.warning}>{TEXTS.otherLanguage(languageName(lang))}</p>
      )}
      {isReread && <p className={sound.note}>{TEXTS.rereads}</p>}
      {sentences.length > 1 && unjoinable && <p className={styles.warning}>{unjoinable}</p>}
      <JobOutcome place="text" />
    </PanelSection>
  );
}
