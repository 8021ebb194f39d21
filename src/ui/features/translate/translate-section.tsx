import { CopyPlus, Languages, Undo2 } from 'lucide-react';
import { useEffect, useState } from 'react';
import { languageName } from '#editing/translation/ko-languages.ts';
import {
  lackingTranslation,
  shownCaptions,
  spokenIn,
  translationLanguageOf,
} from '#editing/translation/translate-captions.ts';
import { BILINGUAL_POSITIONS } from '#shared/project/project-types.ts';
import { useAuth } from '#ui/account/auth-store.ts';
import { setDesign } from '#ui/editor/looks/edit-look.ts';
import { LookRow } from '#ui/editor/looks/look-row.tsx';
import { useClip, useEditor } from '#ui/editor/project/editor-store.ts';
import { ensureTranslationFont, fontTrouble } from '#ui/features/fonts/script-fonts.ts';
import { Button } from '#ui/kit/controls/button.tsx';
import { Segmented, Select } from '#ui/kit/controls/fields.tsx';
import { OutcomeLine } from '#ui/kit/controls/form.tsx';
import { PanelSection } from '#ui/kit/controls/panel.tsx';
import { useStore } from '#ui/kit/state/store.ts';
import { earlierOf, earlierTranslations, takeTranslationBack } from './earlier-translations.ts';
import { TRANSLATE_TEXTS as TEXTS } from './ko-translate.ts';
import { useTranslationLanguages } from './languages.ts';
import { isHiddenOnly, makeTranslatedCopy, translateClip, translating } from './translate-clip.ts';

const SHOWS = (['off', ...BILINGUAL_POSITIONS] as const).map((value) => ({
  value,
  label: TEXTS.shows[value],
}));

export function TranslateSection() {
  const clip = useClip();
  const hasServer = useAuth()?.recommendConfigured;
  const language = translationLanguageOf(clip);
  const { captionStyle, captionBilingual, translationFontFamily } = clip.design;
  if (captionStyle === 'none' || (!hasServer && !language)) return null;
  const lacking = language && captionBilingual ? lackingTranslation(clip, language).length : 0;
  return (
    <PanelSection title={TEXTS.title}>
      {hasServer && <Ask key={clip.id} own={language} />}
      {language && (
        <>
          <LookRow label={TEXTS.shown}>
            <Segmented
              label={TEXTS.shown}
              value={captionBilingual ?? 'off'}
              choices={SHOWS}
              onChange={(value) => setDesign({ captionBilingual: value === 'off' ? null : value })}
            />
          </LookRow>
          {lacking > 0 && <p>{TEXTS.lacking(lacking, languageName(language))}</p>}
          {captionBilingual && !translationFontFamily && <MissingFont language={language} />}
        </>
      )}
    </PanelSection>
  );
}

function Ask({ own }: { own: string | null }) {
  const clip = useClip();
  const languages = useTranslationLanguages(useEditor(({ project }) => spokenIn(clip, project.transcript)));
  const [picked, setPicked] = useState<string | null>(null);
  const { busy, clipId, outcome } = useStore(translating, (state) => state);
  const language = languages.find((offered) => offered === (picked ?? own)) ?? languages[0];
  const hasEarlier = useStore(
    earlierTranslations,
    (all) => language !== undefined && earlierOf(clip, language, all).length > 0,
  );
  if (!language) return null;
  const total = shownCaptions(clip).length;
  const lacking = lackingTranslation(clip, language).length;
  const off = total === 0 ? TEXTS.noCaptions : busy && TEXTS.busy;
  return (
    <>
      <LookRow label={TEXTS.language}>
        <Select
          label={TEXTS.language}
          value={language}
          choices={languages.map((value) => ({ value, label: languageName(value) }))}
          disabled={busy !== null}
          onChange={setPicked}
        />
      </LookRow>
      <Button
        icon={<Languages size={15} />}
        busy={busy === 'clip'}
        off={off}
        onClick={() => translateClip(language)}
      >
        {lacking === total || isHiddenOnly(clip, language)
          ? TEXTS.translate
          : lacking === 0
            ? TEXTS.again
            : TEXTS.rest(lacking)}
      </Button>
      {hasEarlier && (
        <Button
          kind="quiet"
          icon={<Undo2 size={15} />}
          off={busy && TEXTS.busy}
          onClick={() => takeTranslationBack(clip, language)}
        >
          {TEXTS.earlier}
        </Button>
      )}
      <Button
        icon={<CopyPlus size={15} />}
        title={TEXTS.copyHelp}
        busy={busy === 'copy'}
        off={off}
        onClick={() => makeTranslatedCopy(language)}
      >
        {TEXTS.copy}
      </Button>
      <OutcomeLine outcome={clipId === clip.id ? outcome : null} />
    </>
  );
}

function MissingFont({ language }: { language: string }) {
  const isMissing = useStore(fontTrouble, ({ languages }) => languages.includes(language));
  const [isBusy, setBusy] = useState(false);
  // The font may be missing, because an earlier download failed.
  useEffect(() => void ensureTranslationFont(language), [language]);
  const retry = async () => {
    setBusy(true);
    await ensureTranslationFont(language);
    setBusy(false);
  };
  if (!isMissing) return null;
  return (
    <>
      <OutcomeLine outcome={{ text: TEXTS.noFont(languageName(language)), failed: true }} />
      <Button busy={isBusy} onClick={retry}>
        {TEXTS.fetchFont}
      </Button>
    </>
  );
}
