import { Check } from 'lucide-react';
import { useEffect, useState } from 'react';
import { pickShownVoices } from '#editing/narration/shown-voices.ts';
import { languageName } from '#editing/translation/ko-languages.ts';
import type { AiKind } from '#shared/ai-kinds.ts';
import { isChurch } from '#shared/edition.ts';
import { MAX_STYLE_TEXT, TTS_STYLE_KEYS, TTS_VOICE_KEYS, type TtsVoiceList } from '#shared/speech.ts';
import { useAuth } from '#ui/account/auth-store.ts';
import { LookRow } from '#ui/editor/looks/look-row.tsx';
import { editor } from '#ui/editor/project/editor-store.ts';
import { aiMake } from '#ui/features/ai-make/ai-store.ts';
import { toggleListening } from '#ui/features/sound/listening.ts';
import sound from '#ui/features/sound/sound.module.css';
import { ListenButton } from '#ui/features/sound/sound-controls.tsx';
import { Button } from '#ui/kit/controls/button.tsx';
import { Segmented, Select, TextField } from '#ui/kit/controls/fields.tsx';
import { useAnswer } from '#ui/kit/controls/form.tsx';
import { PanelSection } from '#ui/kit/controls/panel.tsx';
import { keepAnswer, readAnswers } from '#ui/kit/state/kept-answers.ts';
import { useStore } from '#ui/kit/state/store.ts';
import {
  BASE_VOICE_NAMES,
  FEEL_NAMES,
  GENDER_NAMES,
  OWN_VOICE_TEXTS,
  STYLE_NAMES,
  VOICE_TEXTS as TEXTS,
  TIER_NAMES,
} from './ko-narration.ts';
import styles from './narration.module.css';
import { narrationAudioUrl } from './narration-audio.ts';
import { manner } from './narration-store.ts';
import { ChangeFold, DubFold, OwnVoiceFold } from './own-voice-folds.tsx';
import { ownVoices, readOwnVoices } from './own-voices.ts';
import { isOwnVoice } from './speak-line.ts';
import { SPEED_CHOICES } from './spoken-section.tsx';

const VOICES_PER_GRADE = 2;
const STYLE_CHOICES = TTS_STYLE_KEYS.map((value) => ({ value: value as string, label: STYLE_NAMES[value] }));

interface Row {
  key: string;
  label: string;
  mark?: string;
  hasSample?: boolean;
}

const readLanguages = () => qxDesktop!.shorts.translateLanguages();
const useOffered = (kind: AiKind) => useStore(aiMake, ({ features }) => features?.on.includes(kind) ?? false);

/** Null while the list is loading. */
function useVoiceList(lang: string): [TtsVoiceList | null, () => void] {
  const [told, setTold] = useState<{ lang: string; list: TtsVoiceList } | null>(null);
  const list = told?.lang === lang ? told.list : null;
  useEffect(() => {
    if (list) return;
    let isShown = true;
    void qxDesktop!.shorts.tts
      .voices({ lang })
      .catch(() => ({ sample: false, voices: [] }))
      .then((answer) => isShown && setTold({ lang, list: answer }));
    return () => {
      isShown = false;
    };
  }, [lang, list]);
  return [list, () => setTold(null)];
}

/** Plays a sample of a voice. The core caches the samples. */
function playVoiceSample(voice: string): Promise<void> {
  const read = async () => {
    const answer = await qxDesktop!.shorts.tts.sample({ voice, lang: manner.get().lang }).catch(() => null);
    return answer?.ok ? narrationAudioUrl(answer.audioBase64) : undefined;
  };
  return toggleListening(voice, read, () => editor.say(TEXTS.sampleFailed, { tone: 'fail' }));
}

const VOICES_KEY = 'narration-voices';

/** The user's own voice speaks all languages. Otherwise the language gets back the voice that was last chosen for it. */
function speakIn(lang: string): void {
  const { lang: before, voice } = manner.get();
  keepAnswer(VOICES_KEY, before, voice);
  manner.set({ lang, voice: isOwnVoice(voice) ? voice : (readAnswers<string>(VOICES_KEY)[lang] ?? '') });
}

export function VoiceSections() {
  const { voice, lang, speed, style, styleText } = useStore(manner, (state) => state);
  const [offered] = useAnswer(readLanguages);
  const [list, reload] = useVoiceList(lang);
  const [showsAll, setShowsAll] = useState(false);
  const [clones, changes, dubs] = [useOffered('voice-clone'), useOffered('voice-change'), useOffered('dub')];
  const signedIn = useAuth()?.signedIn;
  const { ids, isRead } = useStore(ownVoices, (state) => state);
  useEffect(
    () => void (clones && signedIn ? readOwnVoices() : ownVoices.set({ ids: [], isRead: false })),
    [clones, signedIn],
  );

  const { voices = [], premium = [], sample: hasSample = false } = list ?? {};
  const few = pickShownVoices(voices, VOICES_PER_GRADE);
  const listed = showsAll
    ? voices
    : [...few, ...voices.filter((row) => row.key === voice && !few.includes(row))];
  const markOf = (gender: unknown, kind: string) =>
    [GENDER_NAMES[`${gender}`], kind].filter(Boolean).join(' · ');
  const rows: Row[] = [
    ...(lang === 'ko' ? TTS_VOICE_KEYS : []).map((key) => ({ key, label: BASE_VOICE_NAMES[key], hasSample })),
    ...ids.map((key, place) => ({ key, label: OWN_VOICE_TEXTS.name(place + 1) })),
    ...listed.map(({ key, label, gender, tier }) => ({
      key,
      label,
      mark: markOf(gender, TIER_NAMES[tier]),
      hasSample,
    })),
  ];
  const premiumRows: Row[] = (isChurch() ? [] : premium).map(({ key, label, gender, feel }) => ({
    key,
    label,
    mark: markOf(gender, FEEL_NAMES[feel]),
    hasSample: true,
  }));

  // When the selected voice was deleted, the first one is used. An empty list is a failure, which says nothing about it.
  const isKnown = isOwnVoice(voice) ? isRead : !voice || voices.length > 0;
  const isThere = [...rows, ...premiumRows].some(({ key }) => key === voice);
  const due = isKnown && !isThere ? (rows[0]?.key ?? '') : voice;
  useEffect(() => manner.set({ voice: due }), [due]);

  const tier = voices.find(({ key }) => key === voice)?.tier;
  return (
    <>
      <PanelSection title={TEXTS.title}>
        {offered?.tts && offered.tts.length > 1 && (
          <LookRow label={TEXTS.language}>
            <Select
              label={TEXTS.language}
              value={lang}
              choices={offered.tts.map((value) => ({ value: value as string, label: languageName(value) }))}
              onChange={speakIn}
            />
          </LookRow>
        )}
        {!isOwnVoice(voice) && (
          <LookRow label={TEXTS.speed}>
            <Segmented
              label={TEXTS.speed}
              value={`${speed}`}
              choices={SPEED_CHOICES}
              onChange={(picked) => manner.set({ speed: Number(picked) })}
            />
          </LookRow>
        )}
        {offered?.ttsStyle && !isOwnVoice(voice) && (
          <>
            <LookRow label={TEXTS.style}>
              <Select
                label={TEXTS.style}
                value={style}
                choices={STYLE_CHOICES}
                onChange={(picked) => manner.set({ style: picked })}
              />
            </LookRow>
            <TextField
              label={TEXTS.styleText}
              placeholder={TEXTS.styleExample}
              maxLength={MAX_STYLE_TEXT}
              value={styleText}
              onChange={(typed) => manner.set({ styleText: typed })}
            />
          </>
        )}
        <VoiceRows rows={rows} />
        {voices.length > few.length && (
          <Button kind="quiet" onClick={() => setShowsAll(!showsAll)}>
            {showsAll ? TEXTS.fewer : TEXTS.all(voices.length)}
          </Button>
        )}
        {voices.length === 0 && <p className={sound.note}>{list ? TEXTS.noList : TEXTS.loading}</p>}
        {list && voices.length === 0 && <Button onClick={reload}>{TEXTS.reload}</Button>}
      </PanelSection>
      {premiumRows.length > 0 && (
        <PanelSection title={TEXTS.premium}>
          <VoiceRows rows={premiumRows} />
        </PanelSection>
      )}
      {clones && <OwnVoiceFold />}
      {changes && <ChangeFold />}
      {dubs && <DubFold option={isOwnVoice(voice) ? 'mine' : tier === 'standard' ? 'basic' : tier} />}
    </>
  );
}

function VoiceRows({ rows }: { rows: readonly Row[] }) {
  const chosen = useStore(manner, ({ voice }) => voice);
  return (
    <ul className={sound.rows}>
      {rows.map(({ key, label, mark, hasSample }) => (
        <li key={key} className={sound.row} data-picked={key === chosen || undefined}>
          {hasSample ? (
            <ListenButton id={key} name={label} onToggle={() => playVoiceSample(key)} />
          ) : (
            <span className={styles.unheard} />
          )}
          <button
            type="button"
            className={sound.track}
            aria-pressed={key === chosen}
            onClick={() => manner.set({ voice: key })}
          >
            <strong>{label}</strong>
          </button>
          {mark && <small>{mark}</small>}
          {key === chosen && <Check size={15} className={sound.check} />}
        </li>
      ))}
    </ul>
  );
}
